/*
 * Turns an observed capture into titled sections of text rows for the diagnostics.
 * transcriptionSections asks one builder per section for rows of id, label and raw value; section
 * then makes text of the values and marks null or undefined as not reported. The builders
 * therefore pass null on where nothing is known, and use a word of their own where absence has a
 * meaning. They read the capture without changing it; the gain alone comes from the present
 * preference, even for a capture that has ended.
 */
import {
  AUDIO_ENCODING,
  AUDIO_SAMPLE_RATE_HZ,
  isProtocolErrorCode,
  PROTOCOL_VERSION,
  sourceAudioBytesPerMs
} from '#packages/transcription-protocol/index.ts'
import { DEFAULT_CAPTURE_GAIN } from '#shared/recording/capture-gain.ts'
import type { AudioDeviceDiagnostics, ProcessTapFailure } from '#shared/recording/recording-diagnostics.ts'
import { NOT_REPORTED, type DiagnosticSection } from '../../diagnostics/diagnostics-panel.ts'
import { getCaptureGain } from '../preferences/capture-gain.ts'
import { currentStream, type ObservedCapture } from './observed-capture.ts'

const FRAME_MS = 100

/** A value that is missing shows as not reported. */
type Row = [id: string, label: string, value: string | number | boolean | null | undefined]

/** What the diagnostics show of a capture. */
export function transcriptionSections(capture: ObservedCapture): DiagnosticSection[] {
  return [
    section('identity', 'Identity', identityRows(capture)),
    section('language', 'Language', languageRows(capture)),
    section('transport', 'Transport', transportRows(capture)),
    section('stream', 'Stream', streamRows(capture)),
    section('audio', 'Audio', audioRows(capture)),
    section('audio_sources', 'Audio sources', audioSourceRows(capture)),
    section('capture_gain', 'Capture gain', gainRows(getCaptureGain() ?? DEFAULT_CAPTURE_GAIN)),
    section('segments', 'Segments', segmentRows(capture)),
    section('persistence', 'Persistence', persistenceRows(capture)),
    section('topology', 'Topology', topologyRows(capture)),
    section('ipc', 'IPC', ipcRows(capture)),
    section('attach_queue', 'Attach queue', attachQueueRows(capture)),
    section('errors', 'Errors', errorRows(capture))
  ]
}

function section(id: string, title: string, rows: Row[]): DiagnosticSection {
  // Only null and undefined fall back: 0 shows as 0 and false as false, which counters and flags
  // such as rendererReady rely on.
  return { id, title, rows: rows.map(([rowId, label, value]) => ({ id: rowId, label, value: String(value ?? NOT_REPORTED) })) }
}

/**
 * With a client preference, two rows for the request stand beside what the current stream reports;
 * without one they are left out rather than shown as not reported.
 */
function identityRows({ live, transportDecision }: ObservedCapture): Row[] {
  const current = currentStream(live)
  const preference = transportDecision?.providerPreference
  const requested: Row[] = [
    ['requested_provider', 'Requested provider', preference?.provider],
    ['requested_model', 'Requested model', preference?.model]
  ]
  // The other streams get a provider row of their own, with the stream id in the row id to keep
  // the ids apart.
  const others = live?.identities.filter(({ streamId }) => streamId !== current.streamId) ?? []
  return [
    ['provider', 'Provider', current.identity?.provider],
    ['model', 'Model', current.identity?.model],
    ...(preference ? requested : []),
    ['adapter_version', 'Adapter version', current.identity?.adapter_version],
    ...others.map(({ streamId, identity }): Row => [`provider:${streamId}`, `Provider (${streamId})`, identity.provider])
  ]
}

function languageRows({ live }: ObservedCapture): Row[] {
  // No record at all gives a single not-reported row. Within a record null has its own meaning: a
  // null honored says that nothing was requested, while false stays visible as false.
  const language = live?.languageProvenance
  if (!language) return [['language', 'language', null]]
  return [
    ['requested_mode', 'Requested mode', language.requested_mode ?? 'none'],
    ['requested_code', 'Requested code', language.requested_code ?? 'none'],
    ['served_mode', 'Served mode', language.mode ?? 'unspecified (provider default)'],
    ['served_code', 'Served code', language.code ?? 'none'],
    ['source', 'Source', language.source],
    ['honored', 'Honored', language.honored ?? 'n/a (nothing requested)'],
    ['unhonored_reason', 'Unhonored reason', language.unhonored_reason ?? 'none']
  ]
}

function transportRows({ captureActive, transportDecision, endpointHost }: ObservedCapture): Row[] {
  // A capture that is not active counts as ended once a transport decision exists; before that,
  // null passes through and shows as not reported.
  return [
    ['capture', 'Capture', captureActive ? 'active' : transportDecision && 'ended'],
    ['transport', 'Transport', transportDecision?.transport],
    ['decision', 'Decision', transportDecision?.transportReason],
    ['host', 'Endpoint host', endpointHost]
  ]
}

function streamRows({ live }: ObservedCapture): Row[] {
  // The keys serve as both row id and label, in the order written here. Without live data the
  // version falls back to the protocol constant and the offset and sequence to 0, while the ids
  // show as not reported. The sequence counts opened streams, so ['s1'] gives 1.
  return Object.entries({
    stream_id: live?.streamId,
    recording_id: live?.recordingId,
    provider_epoch: live?.providerEpoch,
    track_count: live?.trackCount,
    protocol_version: live?.protocolVersion ?? PROTOCOL_VERSION,
    timeline_offset_ms: live?.timelineOffsetMs ?? 0,
    stream_sequence: live?.openedStreamIds.length ?? 0
  }).map(([id, value]) => [id, id, value])
}

function audioRows({ topology, live }: ObservedCapture): Row[] {
  // The observed topology wins over the track count, and anything but exactly 2 is sized as one
  // channel. Two channels at 64 bytes per millisecond make a frame of 100 × 64 = 6400 bytes.
  const channels = (topology.channels ?? live?.trackCount) === 2 ? 2 : 1
  return [
    ['encoding', 'encoding', AUDIO_ENCODING],
    ['sample_rate_hz', 'sample_rate_hz', AUDIO_SAMPLE_RATE_HZ],
    ['frame_size_bytes', 'frame_size', FRAME_MS * sourceAudioBytesPerMs(channels)],
    ['frames_sent', 'frames sent', live?.framesSent ?? 0],
    ['bytes_sent', 'bytes sent', live?.bytesSent ?? 0]
  ]
}

function audioSourceRows({ audioCapture }: ObservedCapture): Row[] {
  if (!audioCapture) return [['audio_sources', 'audio sources', null]]
  // Template strings bypass the not-reported fallback, so nullable parts get their own words
  // below. A first-data time of 0 still prints, as null alone means waiting.
  const { mode, topology, mic, systemAudio, routeObserved } = audioCapture
  return [
    ['capture_topology', 'topology', `${mode} / ${topology}`],
    ['mic_source', 'mic source', `${mic.source} (default input)`],
    ['mic_device', 'mic device', formatAudioDevice(mic.device)],
    ['mic_first_data', 'mic first data', mic.firstDataAfterMs === null ? 'waiting' : `${mic.firstDataAfterMs} ms after open`],
    ['system_audio_method', 'system audio method', systemAudio.method],
    ['system_audio_state', 'system audio state', systemAudio.state],
    ['system_audio_flowing', 'system audio flowing', systemAudio.flowing ? 'yes' : 'no'],
    ['system_audio_permission', 'system audio permission', systemAudio.permission ?? 'not checked'],
    ['system_audio_device', 'output device (tapped)', formatAudioDevice(systemAudio.device)],
    ['process_tap_attempts', 'process tap attempts (recording)', systemAudio.processTapAttempts],
    ['process_tap_last_failure', 'process tap last failure (recording)', formatTapFailure(systemAudio.lastFailure)],
    ['devices_observed', 'devices observed', routeObserved ? `${routeObserved.reason} at ${routeObserved.atIso}` : 'never']
  ]
}

/**
 * A device known to be alive adds no word. Device 7 on usb at 48000 Hz, with alive false and
 * running null, reads "#7 usb @ 48000 Hz, dead, running?".
 */
function formatAudioDevice(device: AudioDeviceDiagnostics | null): string {
  if (!device) return 'not observed'
  const { deviceId, transport, sampleRateHz, alive, running } = device
  const life = alive === null ? ', alive?' : alive ? '' : ', dead'
  const work = running === null ? ', running?' : running ? ', running' : ', idle'
  return `#${deviceId} ${transport} @ ${sampleRateHz} Hz${life}${work}`
}

/**
 * An OSStatus of 0 is printed and only a missing one becomes none; an empty or missing fourCC
 * leaves out the quoted part.
 */
function formatTapFailure(failure: ProcessTapFailure | null): string {
  if (!failure) return 'none'
  const { stage, osStatus, fourCC, reason, atIso } = failure
  return `${stage} OSStatus ${osStatus ?? 'none'}${fourCC ? ` '${fourCC}'` : ''} (${reason}) at ${atIso}`
}

function gainRows(gain: number): Row[] {
  // Converts an amplitude ratio to decibels: a factor of 2 gives 20 × log10(2) ≈ 6.02, shown as
  // 6.0 dB, and 1 gives 0.0 dB. A factor of 0 would print -Infinity.
  return [
    ['gain_factor', 'gain (factor)', `${gain.toFixed(2)}x`],
    ['gain_db', 'gain (dB)', `${(20 * Math.log10(gain)).toFixed(1)} dB`],
    ['gain_level_readout', 'level readout', 'unavailable — no client-side peak/dBFS computed']
  ]
}

function segmentRows({ partials, finals, delayedFinals, outOfOrder, droppedEmptySegments }: ObservedCapture): Row[] {
  return [
    ['partials', 'partials', partials],
    ['finals', 'finals', finals],
    ['delayed_finals', 'delayed finals', delayedFinals],
    ['out_of_order', 'out of order', outOfOrder],
    ['dropped_empty', 'dropped (empty text)', droppedEmptySegments]
  ]
}

/**
 * The two counts are compared for equality whatever the backlog: 5 enqueued and 3 attached with a
 * backlog of 2 reads as disagree.
 */
function persistenceRows({ persistence: { enqueued, attached, backlog } }: ObservedCapture): Row[] {
  return [
    ['enqueued', 'enqueued', enqueued],
    ['attached', 'attached', attached],
    ['backlog', 'backlog', backlog],
    ['disagreement', 'enqueued vs attached', enqueued === attached ? 'agree' : `disagree (${enqueued} enqueued, ${attached} attached)`]
  ]
}

function topologyRows({ topology: { channels, audioMode, rollovers } }: ObservedCapture): Row[] {
  // Joining an empty list gives an empty string, which || below turns into none; ?? would leave
  // the row blank.
  const changes = rollovers.map(({ fromChannels, toChannels, atIso, status }) => `${fromChannels}→${toChannels} at ${atIso} ${status}`)
  return [
    ['channels', 'channels', channels],
    ['audio_mode', 'audio mode', audioMode],
    ['rollovers', 'rollovers', changes.join('; ') || 'none']
  ]
}

function ipcRows({ ipc }: ObservedCapture): Row[] {
  return [
    ['held_queue_depth', 'held queue depth', ipc.pending],
    ['dropped', 'dropped', ipc.dropped],
    ['renderer_ready', 'renderer ready', ipc.rendererReady],
    ['flushes', 'flushes', ipc.flushes],
    ['oldest_held_ms', 'oldest held age high-water', ipc.oldestHeldMs]
  ]
}

function attachQueueRows({ attachQueue: { depth, retrying } }: ObservedCapture): Row[] {
  return [
    ['depth', 'depth', depth],
    ['retry_ladder', 'retry ladder', retrying ? 'mid-retry' : 'idle']
  ]
}

function errorRows({ errors }: ObservedCapture): Row[] {
  if (errors.length === 0) return [['none', 'errors', 'none']]
  // The index makes the row id, since one code can occur repeatedly. It is a position and not a
  // lasting identity: ids shift when the oldest error drops from a full list.
  return errors.map(({ code, retryable }, index) => [
    `error:${index}`,
    code,
    `retryable=${retryable} recognized=${isProtocolErrorCode(code)}`
  ])
}
