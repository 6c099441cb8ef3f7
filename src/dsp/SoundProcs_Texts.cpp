#include "dsp/SoundProcs_Texts.h"

#include <cmath>
#include <cstdlib>
#include <limits>
#include <numbers>

float AmpToDB(float amplitude) {
    return amplitude > 0 ? 20 * std::log10(amplitude) : -std::numeric_limits<float>::infinity();
}

static String SidedPercent(float value, const wchar_t* none, const wchar_t* negative, const wchar_t* positive) {
    const int percent = Round(value * 100);
    if (percent == 0) return none;
    return IntToStr(std::abs(percent)) + L"% " + (percent > 0 ? positive : negative);
}

String PanToText(float pan) {
    return SidedPercent(pan, L"Centered", L"left", L"right");
}
String SeparationToText(float separation) {
    return SidedPercent(separation, L"Original", L"separated", L"merged");
}

static String LevelText(double decibels, double gain) {
    return FloatToStrF(decibels, 2) + L"dB  " + FloatToStrF(gain, 2);
}

String GainToText(float gain) {
    return LevelText(AmpToDB(std::fabs(gain)), gain);
}
String DBToText(float decibels) {
    return LevelText(decibels, std::exp(decibels * (std::numbers::ln10_v<float> / 20)));
}

String PercentToText(float fraction) {
    return IntToStr(Round(fraction * 100)) + L"%";
}

String SignedUnitToText(double value, TIntervalUnit unit, int digits) {
    static constexpr const wchar_t* names[] = {L" octave", L" semitone", L" cent", L" Hz"};
    String text = FloatToStrF(value, digits) + names[int(unit) + 1];
    if (value >= 0) text.insert(0, L"+");
    if (std::fabs(value) > 1 && unit != TIntervalUnit::Hertz) text += L's';
    return text;
}
