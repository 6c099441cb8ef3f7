#pragma once
// The hint of whatever lies below the mouse, told to the host of the plug-in that it belongs to; and the host's own
// idle work while a dialog of ours runs. UI thread only.
class TSynthEditorForm;

void ForwardHintsOf(TSynthEditorForm* window);  // while it is shown
void StopHintsOf(TSynthEditorForm* window);
