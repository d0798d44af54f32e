/*
 * Describes the searchable settings as plain data: what each row says, which page has it, what
 * else it can be found by and which conditions limit it. Nothing is filtered here; the conditions
 * are only flags for the code that reads the entries. The entry's key is the link between places,
 * since a search result carries it to the sidebar, which uses it as the URL hash on the entry's
 * page. Titles and descriptions that go through translate are computed once, when the module
 * loads.
 */
import { translate } from '#packages/i18n/index.ts'
import { AUTO_SYNC } from '../texts/auto-sync.ts'
import type { SettingsPath } from './settings-pages.ts'

/** What a setting's row says, and when it can be found. */
export interface Setting {
  /**
   * Shown in the search results and also part of the text that a query is matched against,
   * together with the id, the description, the name of the tab and the keywords. Keywords are
   * therefore for words that the other four lack: "gain" finds the recording volume although its
   * title and description never say it.
   */
  title: string
  /**
   * Required in each entry, even where the page words it differently: the section for excluded
   * contacts takes only its title from here and has a longer description of its own, while the
   * search shows this one. The automatic sync entry gets its title and description by spreading
   * AUTO_SYNC, and the fields written after the spread win over fields of the same name in it.
   */
  description: string
  /** The page that has the row. */
  path: SettingsPath
  /** More words to find it by. */
  keywords: string
  /**
   * The flags from here on are either true or absent, so false does not compile, and an absent
   * flag sets no condition. An entry can carry several, and each states a condition of its own:
   * the accessibility row has both macOnly and accessibility, so being on a Mac is not enough to
   * meet what it declares. The screen recording row has meetingVideo but not macOnly, so it
   * declares no limit to one platform.
   */
  macOnly?: true
  /** Only while the developer tools are on. */
  internal?: true
  /** Only while the settings of the text sync show. */
  imessage?: true
  /** Only where a bot can be asked to record. */
  botRecording?: true
  /** Only where meetings are recorded as video. */
  meetingVideo?: true
  /** Only while the settings of the speakers' names show. */
  speakerIdentification?: true
  /** Only where names are known to be read from other apps' windows. */
  accessibility?: true
}

/** Every setting that can be searched for, by the id that its row has on its page. */
export const SETTINGS = {
  launchAtLogin: {
    title: translate('desktop:settings.general.launchAtLogin.title', 'Open Kiroa at login'),
    description: translate(
      'desktop:settings.general.launchAtLogin.description',
      'Start Kiroa when you log in so it is ready for your first meeting. It never starts recording on its own.'
    ),
    path: '/settings/general',
    keywords: 'desktop shortcuts startup launch login boot open automatically',
    macOnly: true
  },
  floatingWidget: {
    title: 'Always show floating widget',
    description: 'Keep a compact Kiroa shortcut at the edge of your screen for opening Kiroa or creating a note.',
    path: '/settings/general',
    keywords: 'desktop shortcuts widget'
  },
  menuBar: {
    title: 'Show Kiroa in menu bar',
    description: 'Keep Kiroa and imminent meeting details available in the macOS menu bar.',
    path: '/settings/general',
    keywords: 'desktop shortcuts menu',
    macOnly: true
  },
  theme: {
    title: 'Theme',
    description: 'Choose your interface color scheme.',
    path: '/settings/general',
    keywords: 'appearance light dark system'
  },
  appIcon: {
    title: 'App icon',
    description: 'Choose a custom icon for Kiroa in your dock.',
    path: '/settings/general',
    keywords: 'appearance dock icon custom brand color theme',
    macOnly: true
  },
  recordingVolume: {
    title: 'Recording volume',
    description: 'Adjust how loudly Kiroa captures your microphone and meeting audio.',
    path: '/settings/recording',
    keywords: 'gain quiet loud distorted sound recording volume audio'
  },
  identifySpeakersByName: {
    title: 'Identify speakers by name',
    description:
      'Show names from Zoom, Teams, or Google Meet instead of “Speaker 2”. Read on this device, starting with your next recording.',
    path: '/settings/recording',
    keywords: 'speaker names participants transcript labels zoom teams google meet accessibility',
    speakerIdentification: true
  },
  customWords: {
    title: 'Custom words',
    description: 'Add names and terms Kiroa should recognize in transcripts.',
    path: '/settings/recording',
    keywords: 'vocabulary keyterms pronunciation names transcription words phrases'
  },
  preferBotRecording: {
    title: 'Prefer bot recording',
    description:
      'Adds a “Record with bot” option to the Start now button — shown only for a meeting that’s starting soon or already live — so the Kiroa notetaker joins the call instead of recording on this device.',
    path: '/settings/recording',
    keywords: 'bot notetaker recording record meeting join link convey start now device',
    botRecording: true
  },
  meetingVideoStorage: {
    title: 'Video storage limit',
    description: 'Set how much disk meeting videos may use and free up space from older ones.',
    path: '/settings/recording',
    keywords: 'disk space storage delete old recordings videos full cleanup limit',
    meetingVideo: true
  },
  meetingReminders: {
    title: 'Notify me before meetings',
    description: 'Show a desktop notification before a meeting on your calendar begins.',
    path: '/settings/notifications',
    keywords: 'notifications reminders calendar'
  },
  meetingDetection: {
    title: 'Show meeting detection prompt',
    description: 'Show a prompt when Kiroa detects an active call or huddle.',
    path: '/settings/notifications',
    keywords: 'notifications detection'
  },
  quietRecordingWarning: {
    title: 'Warn when no speech is captured',
    description: 'Show a warning during a recording when no sentences have been captured for 60 seconds.',
    path: '/settings/notifications',
    keywords: 'silence silent quiet no sentences captured microphone warning notification transcript'
  },
  autoStopNotification: {
    title: 'Notify me when recording stops automatically',
    description: 'Show a notice when a meeting ends or goes silent.',
    path: '/settings/notifications',
    keywords: 'notifications auto stop stopped recording left meeting ended summary'
  },
  microphone: {
    title: 'Microphone',
    description: 'Capture your voice for transcription',
    path: '/settings/permissions',
    keywords: 'privacy access enable microphone'
  },
  systemAudio: {
    title: 'System audio',
    description: 'Capture what other people say in meetings',
    path: '/settings/permissions',
    keywords: 'privacy access enable screen recording sound'
  },
  accessibility: {
    title: translate('desktop:settings.permissions.accessibility.title', 'Accessibility'),
    description: translate(
      'desktop:settings.permissions.accessibility.description',
      'Read participant names from Zoom and Teams to label speakers.'
    ),
    path: '/settings/permissions',
    keywords: 'privacy access enable speaker names participants zoom teams',
    macOnly: true,
    accessibility: true
  },
  screenCapture: {
    title: 'Screen recording',
    description: 'Capture video from your screen during meetings',
    path: '/settings/permissions',
    keywords: 'privacy access enable video screen display monitor capture',
    meetingVideo: true
  },
  imessageConnection: {
    title: 'iMessage',
    description: 'Connect iMessage on this Mac to sync texts with your CRM contacts.',
    path: '/settings/permissions',
    keywords: 'texts messages sms full disk access connect disconnect reconnect',
    macOnly: true,
    imessage: true
  },
  imessageAutoSync: {
    ...AUTO_SYNC,
    path: '/settings/imessage',
    keywords: 'texts messages sms sync auto automatic all chats history',
    macOnly: true,
    imessage: true
  },
  imessageExclusions: {
    title: 'Excluded contacts and lists',
    description: 'Keep texts with specific contacts or lists out of Kiroa.',
    path: '/settings/imessage',
    keywords: 'texts messages sms exclude block privacy',
    macOnly: true,
    imessage: true
  },
  imessageHistoryImport: {
    title: 'Choose chats to sync',
    description: 'Turn syncing on or off for each chat, or add a number or email.',
    path: '/settings/imessage',
    keywords: 'texts messages sms chats sync turn on off add number email history backfill import past conversations',
    macOnly: true,
    imessage: true
  },
  language: {
    title: 'Transcription language',
    description: 'Select the language you speak in meetings',
    path: '/settings/transcription',
    keywords: 'English multilingual multi-language rollout default',
    internal: true
  },
  capturePath: {
    title: 'Capture path',
    description: 'Choose the transcription provider used to capture meetings.',
    path: '/settings/transcription',
    keywords: 'path gateway Deepgram Nova-3 ElevenLabs Scribe v2 rollout default',
    internal: true
  },
  onboarding: {
    title: 'Replay onboarding',
    description: 'Open onboarding again using the current system permissions and app preferences.',
    path: '/settings/transcription',
    keywords: 'onboarding setup',
    internal: true
  }
} satisfies Record<string, Setting>

/**
 * Works because SETTINGS uses satisfies and not a type annotation: each entry is checked against
 * Setting, yet the literal keys survive, where an annotation of Record<string, Setting> would turn
 * this type into plain string. The price is that each entry keeps its own narrow shape, so an
 * optional flag has to be read through the Setting type and not straight from an arbitrary entry.
 * A key must equal the id of the row on its page: choosing the theme leads to /settings/general
 * with the hash "theme", and a key renamed on one side only would open the page without finding
 * the row.
 */
export type SettingId = keyof typeof SETTINGS
