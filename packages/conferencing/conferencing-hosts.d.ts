/** The domains on which each conferencing service holds its meetings. */
export declare const CONFERENCING_HOSTS: {
    readonly zoom: readonly ['zoom.us', 'zoom.com', 'zoomgov.com'];
    readonly gmeet: readonly ['meet.google.com'];
    readonly teams: readonly ['teams.microsoft.com', 'teams.live.com'];
    readonly webex: readonly ['webex.com'];
    readonly goto: readonly ['gotomeeting.com', 'goto.com'];
    readonly whereby: readonly ['whereby.com'];
    readonly chime: readonly ['chime.aws'];
    readonly bluejeans: readonly ['bluejeans.com'];
};
/** Whether a URL's host, with or without a port, belongs to a conferencing service. */
export declare function isConferencingHost(host: string): boolean;
