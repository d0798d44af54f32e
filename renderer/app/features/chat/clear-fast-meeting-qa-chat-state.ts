/** @unbuilt Only holds the place of the assistant. */

/** Closes the quick questions about meetings and forgets them. */
export function clearFastMeetingQAChatState(): void {}
