/*
 * Lets PixelRows.cpp switch between instruction sets through one table of function pointers.
 * PixelRows_code.h fills it by position, so the order of the members must match there. Several
 * neighbours have the same signature, such as adding and subtracting a pattern, and swapping them
 * would still compile.
 */
#pragma once
// The rows of graphics/PixelRows.h that exist once for each instruction set.
#include "graphics/PixelRows.h"

struct TPixelRows {
    decltype(::BlendPremulRow32)* BlendPremulRow32;
    decltype(::BlendPremulRow32Alpha)* BlendPremulRow32Alpha;
    decltype(::LerpRow32)* LerpRow32;
    decltype(::CopyRows32)* CopyRows32;
    decltype(::FillRows32)* FillRows32;
    decltype(::ScaleRow32)* ScaleRow32;
    decltype(::TintRow32)* TintRow32;
    decltype(::AddPatternRow32)* AddPatternRow32;
    decltype(::SubPatternRow32)* SubPatternRow32;
    decltype(::FillPatternRow32)* FillPatternRow32;
    decltype(::AddGrayRow32)* AddGrayRow32;
    decltype(::WeightedColorRow32)* WeightedColorRow32;
    decltype(::MixRow32)* MixRow32;
    decltype(::CoverRow32)* CoverRow32;
    decltype(::AddCoverRow32)* AddCoverRow32;
    decltype(::SubCoverRow32)* SubCoverRow32;
};
extern const TPixelRows PixelRowsSSE2, PixelRowsAVX2;
