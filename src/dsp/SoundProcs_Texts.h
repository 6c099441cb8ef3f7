#pragma once
// Audio quantities as the user reads them in hints and dialogs.
#include "vcl/SysUtils.h"

float AmpToDB(float amplitude);  // minus infinity for 0 and less

String PanToText(float pan);                // "Centered", "25% right"
String SeparationToText(float separation);  // "Original", "100% separated", "50% merged"
String GainToText(float gain);              // "-6.02dB  0.50"
String DBToText(float decibels);            // "-6.00dB  0.50"
String PercentToText(float fraction);       // "33%"

enum class TIntervalUnit { Octave = -1, Semitone, Cent, Hertz };
String SignedUnitToText(double value, TIntervalUnit unit, int digits);  // "+3 semitones", "-1 cent", "+440.0 Hz"
