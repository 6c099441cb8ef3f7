#pragma once
// How long a frame of an animation lasts on this display.

// Milliseconds for frames + 1 frames: positive when measured from the desktop compositor, so that a timer can keep
// step with it, negative when estimated from the display's refresh rate.
int GetAnimFrameInterval(int frames);

// The arithmetic behind it. Each gives 0 when the source says nothing useful.
int FrameIntervalOfCompositor(int frames, unsigned numerator, unsigned denominator);
int FrameIntervalOfDisplay(int frames, unsigned frequency);
