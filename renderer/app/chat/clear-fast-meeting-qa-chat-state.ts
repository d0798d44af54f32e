/** Closes the quick questions about meetings and forgets them. */
export function clearFastMeetingQAChatState(): void {}
