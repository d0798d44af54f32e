/** How the actions menu gets at the summary that is on the screen. */
export interface SummaryCopySource {
  meetingId: string
  hasContent: boolean
  /** The summary as it stands at the moment of the call; null when it is empty. */
  getMarkdown(): string | null
}
