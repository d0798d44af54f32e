import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'
import { describe, expect, it, onTestFinished } from 'vitest'
import { getAudioHelperPath } from './audio-helper.ts'
import { eventually } from './test-support/eventually.ts'
import { loudness } from './test-support/loudness.ts'
import { provideSound } from './test-support/provide-sound.ts'
import type { VirtualSound } from './test-support/virtual-sound.ts'

const run = promisify(execFile)
const SPEECH = -30

let sound: VirtualSound

/** Starts the helper program. `heard` gives the sound that has come since it was last called. */
async function capture(...options: string[]): Promise<{ helper: ChildProcess; heard: () => Buffer }> {
  const format = ['--sample-rate', '16000', '--channels', '1']
  const helper = spawn(getAudioHelperPath(), [...format, ...options], { stdio: ['ignore', 'pipe', 'inherit'] })
  const chunks: Buffer[] = []
  helper.stdout.on('data', (chunk: Buffer) => chunks.push(chunk))
  onTestFinished(() => void helper.kill())
  await once(helper.stdout, 'data')
  return { helper, heard: () => Buffer.concat(chunks.splice(0)) }
}

async function ask(...question: string[]): Promise<unknown> {
  return JSON.parse((await run(getAudioHelperPath(), question)).stdout)
}

describe.each(['pulseaudio', 'pipewire'] as const)('on %s', (server) => {
  provideSound((started) => (sound = started), server)

  describe('capturing', () => {
    it('delivers silence, then what the computer plays, and nothing of the room', async () => {
      const { heard } = await capture()
      await sound.say('In the room.', 'room')
      expect(loudness(heard())).toBe(-Infinity)
      await sound.say('On the computer.', 'speakers')
      expect(loudness(heard())).toBeGreaterThan(SPEECH)
    })

    it('goes along when headphones are plugged in', async () => {
      const { heard } = await capture()
      await sound.switchOutput('headphones')
      onTestFinished(() => sound.switchOutput('speakers'))
      await eventually(async () => {
        heard()
        await sound.say('From now on here.', 'headphones')
        expect(loudness(heard())).toBeGreaterThan(SPEECH)
      })
    })

    it('stays with the speakers when the only microphone is unplugged and comes back', async () => {
      const { heard } = await capture()
      const plugIn = await sound.unplugMicrophone()
      await plugIn()
      await eventually(async () => {
        heard()
        await sound.say('The other party.', 'speakers')
        expect(loudness(heard())).toBeGreaterThan(SPEECH)
      })
    })

    it('listens to the output on which the followed app plays, and to the default one before that', async () => {
      const follow = ['--follow-process', 'zoom.exe']
      const { heard } = await capture(...follow)
      await sound.say('Before the call.', 'speakers')
      expect(loudness(heard())).toBeGreaterThan(SPEECH)

      const leaveCall = await sound.runApp('zoom', 'plays', 'headphones')
      await eventually(async () => expect(await ask('--query-output', ...follow)).toEqual({ outputType: 'headphones' }))
      await eventually(async () => {
        heard()
        await sound.say('Another app plays there too.', 'headphones')
        expect(loudness(heard())).toBeGreaterThan(SPEECH)
      })

      leaveCall()
      await eventually(async () => expect(await ask('--query-output', ...follow)).toEqual({ outputType: 'speaker' }))
    })

    it('ends when it is told to, and leaves nothing running', async () => {
      const { helper } = await capture()
      helper.kill()
      await once(helper, 'close')
      await eventually(async () => {
        const { stdout } = await run('pactl', ['list', 'clients'])
        // The one that asks.
        expect(stdout.match(/application\.process\.binary = "pa/g)).toHaveLength(1)
      })
    })
  })

  describe('questions', () => {
    it('names the apps that hold a microphone as Windows does, without those of the asking app', async () => {
      const captureApps = async () => ((await ask('--query-capture')) as { captureApps: string[] }).captureApps.toSorted()
      expect(await captureApps()).toEqual([])
      const own = spawn('parec', ['--device=microphone'], { stdio: 'ignore' })
      onTestFinished(() => void own.kill())
      const endings = [
        await sound.runApp('screen-recorder', 'records', 'speakers.monitor'),
        await sound.runApp('zoom', 'records', 'microphone'),
        await sound.runApp('firefox-esr', 'records', 'microphone')
      ]
      await eventually(async () => expect(await captureApps()).toEqual(['firefox.exe', 'zoom.exe']))
      for (const end of endings) end()
      await eventually(async () => expect(await captureApps()).toEqual([]))
    })

    it('names a program that the asking app has only opened, as it does a browser', async () => {
      const opened = spawn('sh', ['-c', 'parec --device=microphone; :'], { stdio: 'ignore', detached: true })
      onTestFinished(() => void process.kill(-opened.pid!))
      await eventually(async () => expect(await ask('--query-capture')).toEqual({ captureApps: ['pacat.exe'] }))
    })

    it.each(['--query-capture', '--query-output'])('fails without a sound server: %s', async (question) => {
      const env = { ...process.env, PULSE_SERVER: 'unix:/nowhere' }
      await expect(run(getAudioHelperPath(), [question], { env })).rejects.toThrow('Connection refused')
    })
  })
})
