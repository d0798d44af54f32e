/*
 * Checks which settings a query finds on each platform and under each visibility flag, and where
 * old setting names lead. The find helper joins the same kinds of text for each setting before
 * matching, so these cases cover the filter and the matcher together.
 */
import { describe, expect, it } from 'vitest'
import { legacyMeetingSettingsTarget } from './legacy-meeting-settings-target.ts'
import { getSearchableSettings, matchesSetting, type SettingsVisibility } from './searchable-settings.ts'

/**
 * Everything off, so that each case names just the flags it depends on.
 */
const nothing: SettingsVisibility = {
  internal: false,
  imessageEnabled: false,
  botRecordingEnabled: false,
  meetingVideoEnabled: false,
  speakerIdentificationEnabled: false,
  accessibilityEnabled: false
}

/** The ids of what a query finds. */
function find(query: string, platform = 'win32', visible: Partial<SettingsVisibility> = {}): string[] {
  return getSearchableSettings({ ...nothing, ...visible, platform })
    .filter(({ id, title, description, tab, keywords }) => matchesSetting([id, title, description, tab, keywords].join(' '), query))
    .map(({ id }) => id)
}

describe('the settings that can be found', () => {
  it('are those of everyone, with three more on a Mac', () => {
    // The order counts too, as the lists are compared item by item.
    const everyone =
      'floatingWidget theme recordingVolume customWords meetingReminders meetingDetection quietRecordingWarning autoStopNotification microphone systemAudio'
    // An empty query becomes a single empty word, which every text contains.
    expect(find('')).toEqual(everyone.split(' '))
    expect(find('', 'darwin').filter((id) => !everyone.includes(id))).toEqual(['launchAtLogin', 'menuBar', 'appIcon'])
  })

  // "Thème" loses its accent and capital and becomes "theme". "nova-3" splits into "nova" and "3",
  // and both must occur. The query of punctuation and spaces shrinks to nothing, so it finds all
  // that is visible.
  it.each<[string, string, Partial<SettingsVisibility>, string[]]>([
    ['Thème', 'win32', {}, ['theme']],
    ['Thème', 'darwin', {}, ['theme', 'appIcon']],
    ['nova-3', 'win32', {}, []],
    ['nova-3', 'win32', { internal: true }, ['capturePath']],
    ['record bot', 'win32', { botRecordingEnabled: true }, ['preferBotRecording']],
    ['sms', 'win32', { imessageEnabled: true }, []],
    ['sms', 'darwin', { imessageEnabled: true }, ['imessageConnection', 'imessageAutoSync', 'imessageExclusions', 'imessageHistoryImport']],
    [' …  ', 'win32', { internal: true }, find('', 'win32', { internal: true })]
  ])('%j on %s with %j', (query, platform, visible, ids) => {
    expect(find(query, platform, visible)).toEqual(ids)
  })
})

// "toString" stands for names that every object inherits: it must lead to the fallback page like
// any unknown name.
it.each([
  ['meetingReminders', { to: '/settings/notifications', hash: 'meetingReminders' }],
  ['theme', { to: '/settings/recording' }],
  ['toString', { to: '/settings/recording' }],
  ['', { to: '/settings/recording' }]
])('finds the present place of the old setting %j', (hash, target) => {
  expect(legacyMeetingSettingsTarget(hash)).toEqual(target)
})
