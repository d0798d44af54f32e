export type ConferencingProvider = 'gmeet' | 'zoom' | 'teams' | 'slack' | 'generic';
export interface ConferencingPresentation {
    provider: ConferencingProvider;
    label: string;
}
/** The conferencing service of a meeting and what it is called. */
export declare function resolveConferencingProvider(platform?: string | null, meetingUrl?: string | null): ConferencingPresentation;
/** Finds out the conferencing service from the free text of a calendar or the backend, and from the meeting's link. */
export declare function detectConferencingProvider(platform?: string | null, meetingUrl?: string | null): ConferencingProvider;
