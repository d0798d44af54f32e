import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'

const RECORDING_TABS = [
  { key: 'notes', label: translate('desktop:meeting.recordingTabs.notes', 'Notes') },
  { key: 'live-insights', label: translate('desktop:meeting.recordingTabs.liveInsights', 'Live insights') }
] as const

interface TabOptions<Key> {
  defaultTab?: Key | 'notes'
  /** The default counts as chosen, so the tab stays when the page passes another default later. */
  preserveDefault?: boolean
  requestedTab?: Key
}

/** The tabs of a meeting's page while it offers live insights: these and the notes come before the page's own. */
export function useRecordingContentTab<Key extends string>(
  meetingKey: string,
  ownTabs: { key: Key; label: string }[],
  { defaultTab = 'notes', preserveDefault = false, requestedTab }: TabOptions<Key> = {}
) {
  type Tab = Key | 'notes' | 'live-insights'
  const [selection, setSelection] = useState<{ meetingKey: string; requestedTab: Key | undefined; tab: Tab }>()
  const onChange = (tab: Tab) => setSelection({ meetingKey, requestedTab, tab })

  const chosen = selection?.meetingKey === meetingKey && selection.requestedTab === requestedTab ? selection.tab : undefined
  if (preserveDefault && !chosen) onChange(defaultTab)

  const tabs = [...RECORDING_TABS, ...ownTabs.filter(({ key }) => key !== 'notes')]
  const value: Tab = tabs.find(({ key }) => key === (chosen ?? defaultTab))?.key ?? 'notes'
  return { value, onChange, tabs }
}
