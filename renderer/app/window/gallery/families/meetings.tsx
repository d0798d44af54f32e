/*
 * Shows a row for each state of a past meeting, with pictures and times made on the spot, so no
 * media has to be fetched. Each entry of `meetings` states only what sets it apart and is laid
 * over `usual`; its index becomes both key and id. The rows stand inside the query client and a
 * made-up session.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import dayjs from 'dayjs'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { Specimen } from '#packages/ui/gallery/specimen.tsx'
import { SessionProvider } from '../../../base/session/session-provider.tsx'
import { PastMeetingRow } from '../../../features/home/past/full-row/past-meeting-row.tsx'

const FRAMES = [0, 1, 2, 3, 4]
const dataUrl = (type: string, text: string) => `data:${type},${encodeURIComponent(text)}`
/**
 * Frame 2 starts at x = 352, with hue 250 and its figure at 82, so neighbours can be told apart.
 */
const frame = (index: number) =>
  `<g transform="translate(${index * 176})"><rect width="176" height="104" fill="hsl(${200 + index * 25} 35% 40%)"/>` +
  `<g fill="#fffc"><circle cx="${58 + index * 12}" cy="44" r="18"/><circle cx="${58 + index * 12}" cy="104" r="36"/></g></g>`
/**
 * All frames are drawn whatever the count, and the width cuts off the rest: `picture(1)` is 176
 * wide and shows just the first.
 */
const picture = (count: number) =>
  dataUrl(
    'image/svg+xml',
    `<svg xmlns="http://www.w3.org/2000/svg" width="${count * 176}" height="104">${FRAMES.map(frame).join('')}</svg>`
  )
/**
 * Offsets must match those in `frame`: cue 2 runs from 00:02:00 to 00:02:59 and points at x = 352.
 * The single-digit minute holds up to index 9.
 */
const cue = (index: number) => `00:0${index}:00.000 --> 00:0${index}:59.000\nsprite#xywh=${index * 176},0,176,104\n`

const sprite = {
  pre_signed_sprite_url: picture(FRAMES.length),
  pre_signed_vtt_url: dataUrl('text/vtt', `WEBVTT\n\n${FRAMES.map(cue).join('\n')}`)
}
const minutesFromNow = (minutes: number) => dayjs().add(minutes, 'minute').toISOString()

const meetings: Omit<Meeting, 'id'>[] = [
  { title: 'With video: point at the picture', ...sprite, pre_signed_preview_thumbnail_url: picture(1) },
  { title: 'Going on', ...sprite, meeting_status: 'active', ends_at: minutesFromNow(30) },
  { title: 'Recorded on this computer' },
  { title: 'A call', meeting_platform: 'phone' },
  { title: 'Nobody came', is_recorded: false, is_no_show: true },
  { title: 'Canceled', is_recorded: false, meeting_status: 'canceled' },
  { title: 'Over the quota', processing_status: 'ANALYSIS_SKIPPED_QUOTA_EXCEEDED_AI_CREDITS' }
]

/**
 * Worked out once, when the module loads. "Going on" replaces the end with one 30 minutes ahead.
 */
const usual = { is_recorded: true, starts_at: minutesFromNow(-90), ends_at: minutesFromNow(-60) }
const ignore = () => {}

export default function Meetings() {
  return (
    <QueryClientProvider client={queryClient}>
      <SessionProvider session={{ user: { id: 'visitor' }, organization_id: 'gallery' }}>
        <Specimen title="Full row" className="block">
          <ul>
            {meetings.map((meeting, index) => (
              <PastMeetingRow
                key={index}
                meeting={{ data: { id: String(index), ...usual, ...meeting } }}
                needsAction={index === 2}
                onClick={ignore}
                onPrivacyUpdated={ignore}
              />
            ))}
          </ul>
        </Specimen>
      </SessionProvider>
    </QueryClientProvider>
  )
}
