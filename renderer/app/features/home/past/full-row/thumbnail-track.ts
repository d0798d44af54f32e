import { skipToken, useQuery } from '@tanstack/react-query'

/** A span of the video, in seconds, with the place of its frame in the sprite. */
export interface Cue {
  startTime: number
  endTime: number
  text: string
}

/** In pixels of the sprite. */
export interface SpriteRegion {
  x: number
  y: number
  width: number
  height: number
}

const NO_CUES: Cue[] = []

/** The cues of a meeting's thumbnail track. One that can't be read has none. */
export function useVTTCues(address: string | null | undefined): Cue[] {
  const { data } = useQuery({ queryKey: ['vtt', address], queryFn: address ? () => loadCues(address) : skipToken, refetchOnMount: true })
  return data ?? NO_CUES
}

async function loadCues(address: string): Promise<Cue[]> {
  // The address is presigned: with its query, whoever reads the console could use it.
  const publicPart = address.replace(/[?#].*/s, '')
  try {
    const response = await fetch(address)
    if (!response.ok) throw new Error(`Failed to fetch VTT ${publicPart}: ${response.status} ${response.statusText}`)
    return parseVTT(await response.text())
  } catch (error) {
    console.error('Error fetching or parsing VTT file:', String(error).replaceAll(address, publicPart))
    return []
  }
}

export function parseVTT(track: string): Cue[] {
  const cues: Cue[] = []
  let pending: Omit<Cue, 'text'> | undefined
  for (const line of track.split('\n')) {
    const [start = '', end] = line.split('-->')
    if (end !== undefined) pending = { startTime: toSeconds(start), endTime: toSeconds(end) }
    else if (pending && line.trim()) {
      cues.push({ ...pending, text: line.trim() })
      pending = undefined
    }
  }
  return cues
}

function toSeconds(time: string): number {
  const [hours = NaN, minutes = NaN, seconds = NaN] = time.trim().split(':').map(Number.parseFloat)
  return hours * 3600 + minutes * 60 + seconds
}

/** Where the frame of a moment of the video lies in the sprite. */
export function findThumbnailPosition(timeMs: number, cues: Cue[]): SpriteRegion | undefined {
  const seconds = timeMs / 1000
  const fragment = cues.find(({ startTime, endTime }) => startTime <= seconds && seconds <= endTime)?.text.split('#xywh=')[1]
  const [x = NaN, y = NaN, width = NaN, height = NaN] = fragment?.split(',').map((entry) => (entry.trim() ? Number(entry) : NaN)) ?? []
  return [x, y, width, height].every(Number.isFinite) ? { x, y, width, height } : undefined
}
