/*
 * Checks how one open microphone passes from a Hearing to the next, and who gets the sound that
 * piled up while the app stood still. A shell script records zeros, so only the lengths of the
 * logs tell what was heard. The tests block the thread or move the clock forward, then finish,
 * close or follow a Hearing, often with press times in the past. Marker files keep script and test
 * in step.
 */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { replaceProgram } from '#native/audio/test-support/replace-program.ts'
import { app } from '#native/shell/app.ts'
import { AudioCaptureEngine } from '../capture/engine/audio-capture-engine.ts'
import { Hearing } from './hearing.ts'
import { SoundFiles } from './sound-files.ts'

/** Hears what a shell script records in place of a microphone. */
async function open(script: string) {
  const folder = mkdtempSync(join(tmpdir(), 'hearing-'))
  app.setPath('userData', folder)
  replaceProgram('parec', script)
  const selectCapture = () => Promise.resolve({ mode: 'mic-and-speaker' as const, topology: 'standard' as const })
  const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }
  const tools = { engine: new AudioCaptureEngine(() => 'unavailable'), selectCapture }
  // Each call shares the one engine, so a later Hearing has to take it over. The log is new unless
  // the caller passes one on.
  const hear = (earlier?: Hearing, pressedAt?: number, log = new SoundFiles(() => folder).begin({})) => {
    const hearing = new Hearing(tools, wishes, log, earlier, pressedAt)
    // One that is closed while it waits rejects its promise later, and without this handler that
    // would be an unhandled rejection.
    hearing.opened.catch(() => hearing.close())
    return hearing
  }
  const hearing = hear()
  await hearing.opened
  return { hear, hearing }
}

/**
 * Nothing wakes the wait, so it blocks the thread for the full time, and no timer or sound is
 * handled meanwhile. With 0 it returns at once.
 */
function standStill(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
}

it('opens no microphone after it was closed, though the last one broke off while the app was busy', async () => {
  const starts = join(mkdtempSync(join(tmpdir(), 'starts-')), 'starts')
  const { hearing } = await open(`echo start >> ${starts}; sleep 0.2; head -c 3200 /dev/zero`)
  // Until the recorder has written and ended.
  standStill(500)
  await delay(200)
  hearing.close()
  // Longer than the 2000 ms after which a broken microphone is tried again, so a timer left
  // running would have added a second line.
  await delay(2500)
  expect(readFileSync(starts, 'utf8')).toBe('start\n')
})

it('hears what was said while the app stood still, and leaves the open microphone to the next one after that', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'standstill-'))
  const [starts, begin, end] = ['starts', 'begin', 'end'].map((name) => join(folder, name)) as [string, string, string]
  const speak = 'head -c 3200 /dev/zero; sleep 0.1'
  // Bytes count at 32 per ms in these tests: 3200 are 100 ms of speech, and the 48000 in one go
  // are the 1500 ms expected below.
  const pile = `until [ -e ${begin} ]; do ${speak}; done; head -c 48000 /dev/zero; touch ${end}`
  const { hear, hearing } = await open(`echo start >> ${starts}; ${pile}; while :; do ${speak}; done`)
  await eventually(() => expect(hearing.log.lengthMs).toBeGreaterThan(300))
  const before = hearing.log.lengthMs
  writeFileSync(begin, '')
  // However long the recorder takes on a busy machine.
  do standStill(2000)
  while (!existsSync(end))
  const finished = hearing.finish()
  // Whoever presses Stop twice, or another meeting's button, cuts nothing off.
  const next = hear(hearing)
  // The first is closed but still has the engine until its pile is in, and the next one is open
  // while it waits.
  expect([hearing.isOpen, hearing.isListening, next.isOpen]).toEqual([false, true, true])
  await finished
  expect(hearing.log.lengthMs - before).toBeGreaterThanOrEqual(1500)
  expect(hearing.isListening).toBe(false)
  await next.opened
  await eventually(() => expect(next.log.lengthMs).toBeGreaterThan(300))
  expect([next.mode, readFileSync(starts, 'utf8')]).toEqual([hearing.mode, 'start\n'])
  next.close()
})

it.each([0, 700])(
  'leaves the next meeting its beginning when the app is busy %i ms after a slow microphone has opened',
  async (sinceMs) => {
    const { hear, hearing } = await open('sleep 1.6; while :; do head -c 3200 /dev/zero; sleep 0.1; done')
    await eventually(() => expect(hearing.log.lengthMs).toBeGreaterThan(0))
    await delay(sinceMs)
    const before = hearing.log.lengthMs
    standStill(1000)
    const next = hear(hearing, Date.now() - 500)
    await hearing.finish()
    expect(Math.abs(hearing.log.lengthMs - before - 500)).toBeLessThan(300)
    await eventually(() => expect(next.log.lengthMs).toBeGreaterThan(500))
    next.close()
  }
)

describe('when the app has stood still for 20 seconds', () => {
  // Makes 20 seconds of sound due at once, without waiting that long. On request the microphone
  // breaks off once, before that pile or after it.
  const openAfterwards = async (away?: 'before' | 'afterwards') => {
    const [begin, wasAway] = ['begin', 'away'].map((name) => join(mkdtempSync(join(tmpdir(), 'standstill-')), name)) as [string, string]
    const speak = 'head -c 3200 /dev/zero; sleep 0.1'
    const breakOff = `if [ ! -e ${wasAway} ]; then touch ${wasAway}; ${speak}; exit; fi; `
    // Removing the file readies the loop for another goOn. The 640000 bytes at 32 per ms are 20000
    // ms.
    const standstill = `until [ -e ${begin} ]; do ${speak}; done; rm ${begin}; head -c 640000 /dev/zero; `
    const opened = await open(`${away === 'before' ? breakOff : ''}while :; do ${standstill}${away === 'afterwards' ? breakOff : ''}done`)
    const { log } = opened.hearing
    await eventually(() => expect(log.lengthMs).toBeGreaterThan(300))
    const now = performance.now.bind(performance)
    let aheadMs = 0
    // The real function is bound beforehand, since the mock would otherwise call itself. Date.now
    // stays as it is, so presses are dated back from the true time.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + aheadMs)
    onTestFinished(() => clock.mockRestore())
    const goOn = () => {
      aheadMs += 20_000
      writeFileSync(begin, '')
    }
    const before = log.lengthMs
    goOn()
    return { ...opened, goOn, heardMs: () => log.lengthMs - before }
  }
  const hearFirst = (hearing: Hearing) => new Promise<void>((resolve) => (hearing.onNews = resolve))

  it('hears all that was said meanwhile, also when it is closed after the first of it', async () => {
    const { hearing, heardMs } = await openAfterwards()
    standStill(500)
    await hearFirst(hearing)
    expect(heardMs()).toBeLessThan(5000)
    await hearing.finish()
    expect(heardMs()).toBeGreaterThanOrEqual(20_000)
  })

  // The press splits the 20 s: one made 12 s ago leaves 8 s to the first.
  it.each([
    ['', 12_000, 8000, undefined],
    [', though some of that was heard already', 20_000, 0, undefined],
    [', though the microphone was away just before', 19_000, 1000, 'before' as const]
  ])('leaves to the next one what was said since the press on its button%s', async (_, agoMs, ownMs, away) => {
    const { hear, hearing, heardMs } = await openAfterwards(away)
    if (ownMs === 0) await hearFirst(hearing)
    const firstMs = heardMs()
    const next = hear(hearing, Date.now() - agoMs)
    await hearing.finish()
    await eventually(() => expect(next.log.lengthMs + heardMs()).toBeGreaterThan(20_000))
    // What the first had in its log before the press stays there, even if its share by the clock
    // is 0.
    expect(Math.abs(heardMs() - Math.max(firstMs, ownMs))).toBeLessThan(500)
    next.close()
  })

  it.each([
    ['', 0, 0],
    [', and when the app then stood still once more', 12_000, 8000]
  ])('leaves to the next one what is said for it after the microphone was away%s', async (_, agoMs, ownMs) => {
    const { hear, hearing, goOn, heardMs } = await openAfterwards('afterwards')
    await eventually(() => expect(heardMs()).toBeGreaterThan(20_300))
    const firstMs = heardMs()
    if (agoMs > 0) goOn()
    const next = hear(hearing, Date.now() - agoMs)
    // With nothing outstanding, finish closes the first one at once. After a second standstill it
    // keeps the engine until its 8 s are in.
    expect(hearing.isListening).toBe(agoMs > 0)
    await hearing.finish()
    await eventually(() => expect(next.log.lengthMs).toBeGreaterThan(300))
    expect(Math.abs(heardMs() - firstMs - ownMs)).toBeLessThan(500)
    next.close()
  })

  it.each([
    ['', 0, 0],
    [', though most was heard already', 19_000, 0],
    [', though most was heard already, and the app then stood still once more', 19_000, 700]
  ])('drops what was said after the Stop%s', async (_, knownMs, againMs) => {
    const { hearing, heardMs } = await openAfterwards()
    const stoppedAt = Date.now() - 12_000
    await eventually(() => expect(heardMs()).toBeGreaterThanOrEqual(knownMs))
    standStill(againMs)
    await hearing.finish(stoppedAt)
    // The Stop falls at 8 s, and what comes within DELAY_MS after it is kept too, which makes 9.
    // Whatever the log held beyond that is dropped again.
    expect([Math.round(heardMs() / 1000), hearing.isListening]).toEqual([9, false])
  })

  it('loses nothing of that when the clock is set forward between the press on Stop and its arrival', async () => {
    const { hearing, heardMs } = await openAfterwards()
    const stoppedAt = Date.now() + 20_000
    // The press now looks an hour old, so isLongAgo holds and an end is set for it, which must not
    // fall within the 20 s.
    const clock = vi.spyOn(Date, 'now').mockReturnValue(stoppedAt + 3_600_000)
    onTestFinished(() => clock.mockRestore())
    await hearing.finish(stoppedAt)
    expect(heardMs()).toBeGreaterThanOrEqual(20_000)
  })

  it('keeps what was said before a Stop when the same meeting is begun and stopped once more', async () => {
    const { hear, hearing, heardMs } = await openAfterwards()
    const now = Date.now()
    while (heardMs() < 4000) await hearFirst(hearing)
    void hearing.finish(now - 19_500)
    const keptMs = heardMs()
    // Both write to one log, and their shared pace has counted 4 s or more. This one has no engine
    // yet, so its finish drops nothing, which would otherwise cut into what the first kept.
    const again = hear(hearing, now - 19_400, hearing.log)
    await again.finish(now - 19_300)
    expect(heardMs()).toBeGreaterThanOrEqual(keptMs)
  })

  it('gives each its own when others were begun and stopped meanwhile', async () => {
    const { hear, hearing, heardMs } = await openAfterwards()
    const now = Date.now()
    void hearing.finish(now - 16_000)
    const second = hear(hearing, now - 14_000)
    void second.finish(now - 10_000)
    const discarded = hear(second, now - 8000)
    discarded.close()
    const last = hear(discarded, now - 6000)
    expect([hearing, second, last].map(({ isListening }) => isListening)).toEqual([true, true, true])
    await last.finish(now - 3000)
    const lengths = [heardMs(), ...[second, discarded, last].map(({ log }) => log.lengthMs)]
    // The first ends at 4 s plus about 1 s for DELAY_MS. The second runs from 6 to 11, the last
    // from 14 to 18, and what lies between belongs to nobody.
    expect(lengths.map((ms) => Math.round(ms / 1000))).toEqual([5, 5, 0, 4])
  })
})

it('leaves the open microphone to a meeting of whose press it hears only after the Stop of the one before', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'standstill-'))
  const [begin, pressed] = ['begin', 'pressed'].map((name) => join(folder, name)) as [string, string]
  const speak = 'head -c 3200 /dev/zero; sleep 0.1'
  const pile = `head -c 64000 /dev/zero; until [ -e ${pressed} ]; do sleep 0.01; done; head -c 96000 /dev/zero`
  const { hear, hearing } = await open(`until [ -e ${begin} ]; do ${speak}; done; ${pile}; while :; do ${speak}; done`)
  await eventually(() => expect(hearing.log.lengthMs).toBeGreaterThan(300))
  writeFileSync(begin, '')
  standStill(5000)
  const now = Date.now()
  void hearing.finish(now - 4500)
  await delay(50)
  // This press lies 3 s into the 5 s standstill, so about 2 s are its own. The script holds them
  // back until the press is known, while the first still has the engine.
  const next = hear(hearing, now - 2000)
  writeFileSync(pressed, '')
  await next.finish(now)
  expect(next.log.lengthMs).toBeGreaterThan(1500)
})

it('leaves no microphone open that nobody owns, though the recorder ended while the app stood still', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'standstill-'))
  const [starts, begin, end] = ['starts', 'begin', 'end'].map((name) => join(folder, name)) as [string, string, string]
  const speak = 'head -c 3200 /dev/zero; sleep 0.1'
  const pile = `until [ -e ${begin} ]; do ${speak}; done; head -c 96000 /dev/zero; touch ${end}`
  const { hear, hearing } = await open(`echo start >> ${starts}; ${pile}`)
  await eventually(() => expect(hearing.log.lengthMs).toBeGreaterThan(300))
  writeFileSync(begin, '')
  do standStill(3000)
  while (!existsSync(end))
  const next = hear(hearing, Date.now() - 1500)
  await eventually(() => expect(next.log.lengthMs).toBeGreaterThan(1000))
  await next.finish()
  // Outlasts the 2000 ms until the next try. The recorder's end may be noticed under either owner,
  // so the timer has to belong to whoever has the engine and go when that one closes.
  await delay(2500)
  expect(readFileSync(starts, 'utf8')).toBe('start\n')
})
