/*
 * Checks the Linux sound code against running sound servers, each of which goes through the same
 * tests. Speech is played to named devices, and the loudness of what the helper program delivers
 * shows whether it listened in the right place; the questions about apps are checked by their
 * answers. Devices and streams change with some delay, so such expectations are repeated by
 * `eventually`. The tests share one sound setup and one default output, so whatever a test starts
 * or switches is undone when it finishes.
 */
import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { soundServers } from '../../scripts/virtual-sound.mjs'
import { startAudioHelper } from './audio-helper.ts'
import { captureApps, outputTypeFor } from './linux-sound.ts'
import { eventually } from './test-support/eventually.ts'
import { loudness } from './test-support/loudness.ts'
import { provideSound } from './test-support/provide-sound.ts'
import { replaceProgram } from './test-support/replace-program.ts'
import type { VirtualSound } from './test-support/virtual-sound.ts'

/**
 * No shell lies between, so names with quotes, semicolons or line breaks reach the program as they
 * are. It rejects when the program fails.
 */
const run = promisify(execFile)
/**
 * What is louder than this counts as speech. Perfect silence measures -Infinity.
 */
const SPEECH = -30

/**
 * Set by the callback of `provideSound`, so it can be read inside tests and hooks but not while
 * they are being declared.
 */
let sound: VirtualSound

/** Starts the helper program. `heard` gives the sound that has come since it was last called. */
async function capture(follow: () => string[] = () => []): Promise<{ helper: ChildProcess; heard: () => Buffer }> {
  const chunks: Buffer[] = []
  const { program: helper } = startAudioHelper(['--sample-rate', '16000', '--channels', '1'], follow, (chunk) => chunks.push(chunk))
  onTestFinished(() => void helper.kill())
  // Without this wait, a sentence could be over before the helper delivers anything.
  await once(helper.stdout, 'data')
  // `splice(0)` empties the list, so a call whose result is dropped clears away earlier sound
  // before the next sentence.
  return { helper, heard: () => Buffer.concat(chunks.splice(0)) }
}

async function appsAtMicrophone(): Promise<string[]> {
  return (await captureApps()).toSorted()
}

describe.each(soundServers)('on %s', (server) => {
  provideSound((started) => (sound = started), server)

  describe('capturing', () => {
    it('delivers silence, then what the computer plays, and nothing of the room', async () => {
      const { heard } = await capture()
      await sound.say('In the room.', 'room')
      // Exactly -Infinity: a faint trace of the room would fail, too. This call also empties the
      // buffer, so the next measurement holds the second sentence alone.
      expect(loudness(heard())).toBe(-Infinity)
      await sound.say('On the computer.', 'speakers')
      expect(loudness(heard())).toBeGreaterThan(SPEECH)
    })

    it('goes along when headphones are plugged in', async () => {
      const { heard } = await capture()
      await sound.switchOutput('headphones')
      onTestFinished(() => sound.switchOutput('speakers'))
      await eventually(async () => {
        // Each try drops what came before, so that it is judged by its own sentence.
        heard()
        await sound.say('From now on here.', 'headphones')
        expect(loudness(heard())).toBeGreaterThan(SPEECH)
      })
    })

    it('goes along when the sound server forgets the first orders, as PipeWire does', async () => {
      const forgotten = join(mkdtempSync(join(tmpdir(), 'forgotten-')), 'orders')
      // Asked before the replacement exists, so that the script hands over to the real program and
      // does not call itself.
      const { stdout } = await run('which', ['pactl'])
      // Once the file exists, a move is written into it and swallowed with exit status 0, as if it
      // had worked. At 0, 1 and 2 lines that happens; at 3 lines the test fails and the fourth
      // move reaches the real `pactl`. So an order given once is not enough.
      const forget = `[ -e ${forgotten} ] && [ $(wc -l <${forgotten}) -lt 3 ] && echo "$@" >>${forgotten} && exit`
      // The first change of the default output creates the file. Moves before that go through,
      // since `-e` fails.
      const cases = `*set-default-sink*) touch ${forgotten};; *move-source-output*) ${forget};;`
      replaceProgram('pactl', `case "$*" in ${cases} esac; exec ${stdout.trim()} "$@"`)
      const { heard } = await capture()
      await sound.switchOutput('headphones')
      onTestFinished(() => sound.switchOutput('speakers'))
      await eventually(async () => {
        heard()
        await sound.say('Still to be heard.', 'headphones')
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

    it('listens to the output on which the followed app plays, also when it plays before it is followed, and to the default one before that', async () => {
      let follow: string[] = []
      // The function reads the variable at each call, so the assignment below reaches a helper
      // that is already running.
      const { heard } = await capture(() => follow)
      await sound.say('Before the call.', 'speakers')
      expect(loudness(heard())).toBeGreaterThan(SPEECH)

      const leaveCall = await sound.runApp('zoom', 'plays', 'headphones')
      // The app must be known to play before it is followed, since that is the case in question.
      await eventually(async () => expect(await outputTypeFor('zoom.exe')).toBe('headphones'))
      follow = ['--follow-process', 'zoom.exe']
      await eventually(async () => {
        heard()
        // The default output is still the speakers, so this is heard only if the helper went to
        // where the followed app plays.
        await sound.say('Another app plays there too.', 'headphones')
        expect(loudness(heard())).toBeGreaterThan(SPEECH)
      })

      leaveCall()
      await eventually(async () => expect(await outputTypeFor('zoom.exe')).toBe('speaker'))
    })

    it('starts no program because others play, while there is nobody to follow', async () => {
      const started = join(mkdtempSync(join(tmpdir(), 'started-')), 'questions')
      const { stdout } = await run('which', ['pactl'])
      replaceProgram('pactl', `echo "$@" >>${started}; exec ${stdout.trim()} "$@"`)
      await capture()
      // Every call adds at least a line break to the file, so an equal length means that no call
      // was made during the sentence. It is tried again because the helper may still be asking
      // just after its start.
      const count = () => readFileSync(started, 'utf8').length
      await eventually(async () => {
        const before = count()
        await sound.say('One sound begins and ends.', 'speakers')
        expect(count()).toBe(before)
      })
    })

    it('ends when it is told to, and leaves nothing running', async () => {
      const { helper } = await capture()
      helper.kill()
      // `close` comes after the process has ended and its pipes are closed, too.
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
      expect(await appsAtMicrophone()).toEqual([])
      // A direct child of the test, so it counts as the asking app's own. It keeps recording to
      // the end, even when the last answer is expected to be empty.
      const own = spawn('parec', ['--device=microphone'], { stdio: 'ignore' })
      onTestFinished(() => void own.kill())
      const endings = [
        await sound.runApp('screen-recorder', 'records', 'speakers.monitor'),
        await sound.runApp('zoom', 'records', 'microphone'),
        await sound.runApp('firefox-esr', 'records', 'microphone')
      ]
      await eventually(async () => expect(await appsAtMicrophone()).toEqual(['firefox.exe', 'zoom.exe']))
      for (const end of endings) end()
      await eventually(async () => expect(await appsAtMicrophone()).toEqual([]))
    })

    it('names a program that the asking app has only opened, as it does a browser', async () => {
      // The `:` after it keeps the shell from turning into `parec` itself, so there is a program
      // in between. `detached` gives both a process group of their own, which the negative number
      // below ends as a whole. `parec` is another name of `pacat`, hence the answer.
      const opened = spawn('sh', ['-c', 'parec --device=microphone; :'], { stdio: 'ignore', detached: true })
      onTestFinished(() => void process.kill(-opened.pid!))
      await eventually(async () => expect(await captureApps()).toEqual(['pacat.exe']))
    })

    it('have no answer without a sound server', async () => {
      // A missing server has to be an error, since an empty list would mean that no app holds a
      // microphone.
      vi.stubEnv('PULSE_SERVER', 'unix:/nowhere')
      onTestFinished(() => void vi.unstubAllEnvs())
      await expect(captureApps()).rejects.toThrow('Connection refused')
      await expect(outputTypeFor(undefined)).rejects.toThrow('Connection refused')
    })
  })

  describe('whatever strangers call their sounds', () => {
    /** Waits until the programs of the test before are gone. */
    async function untilCalm(): Promise<void> {
      await eventually(async () => expect([await captureApps(), await outputTypeFor('zoom.exe')]).toEqual([[], 'speaker']))
    }
    beforeEach(untilCalm)

    async function list(kind: 'sinks' | 'sources' | 'sink-inputs' | 'source-outputs'): Promise<string> {
      return (await run('pactl', ['list', 'short', kind])).stdout
    }

    async function runApp(...app: Parameters<VirtualSound['runApp']>): Promise<void> {
      const streams = app[1] === 'plays' ? 'sink-inputs' : 'source-outputs'
      // The highest number in the first column, or -1 without streams, so that even a stream with
      // number 0 is newer. This relies on later streams getting higher numbers: after 4 and 7, one
      // above 7 is awaited.
      const newest = async () => Math.max(-1, ...((await list(streams)).match(/^\d+/gm) ?? []).map(Number))
      const before = await newest()
      onTestFinished(await sound.runApp(...app))
      await eventually(async () => expect(await newest()).toBeGreaterThan(before))
    }

    /** Answers with its name, in which PulseAudio replaces most signs. */
    async function addOutput(name: string, properties = `device.description='${name}'`): Promise<string> {
      const settings = [`sink_name=${name}`, `sink_properties=${properties}`, 'norewinds=1']
      // `load-module` prints the number of the module, by which it is unloaded again.
      const { stdout } = await run('pactl', ['load-module', 'module-null-sink', ...settings])
      onTestFinished(async () => {
        // First away from this output, then it is removed, so that the default one does not
        // vanish.
        await sound.switchOutput('speakers')
        await run('pactl', ['unload-module', stdout.trim()])
      })
      // Read as latin1, each byte is one character, so a letter of two bytes in UTF-8 becomes two
      // underscores: `Küche` is `K__che`.
      return server === 'pipewire'
        ? name
        : Buffer.from(name)
            .toString('latin1')
            .replaceAll(/[^\w.-]/g, '_')
    }

    it('runs no command in the name of a sound, a program or an output', async () => {
      const trace = join(mkdtempSync(join(tmpdir(), 'trace-')), 'trace')
      // The line breaks make part of the name look like a line of its own in a listing, with a
      // device number that goes on as a command. A shell that ran it would create the trace file
      // by the redirection alone, whatever became of the command.
      const command = (device: string) => `x\n\t${device}: 0/x/;eid>${trace};#\n\tx`
      await runApp('recorder', 'records', 'microphone', { 'media.name': command('Source') })
      await runApp('other', 'records', 'microphone', { 'application.process.binary': command('Source') })
      await runApp('zoom', 'plays', 'headphones', { 'media.name': command('Sink') })
      await run('pactl', ['set-default-sink', await addOutput(`x/p;eid>${trace};#`)])
      const answers = [await appsAtMicrophone(), await outputTypeFor('zoom.exe'), await outputTypeFor(undefined)]
      await capture()
      expect(existsSync(trace)).toBe(false)
      const apps = ['recorder.exe', `${command('Source')}.exe`]
      // The answers are compared as well, or the test would pass if nothing had been asked
      // successfully.
      expect(answers).toEqual([apps, 'headphones', 'speaker'])
    })

    it('takes no title for a program that plays or records', async () => {
      // Imitates a whole entry of a listing, in which zoom uses the given device. The heading at
      // its end keeps the true properties that follow from being counted to the false entry.
      const title = (stream: string, device: string, number: string) => {
        const zoom = ['application.process.id = 1', 'application.process.binary = zoom']
        return ['x', `${stream} #98`, `${device}: ${number}`, ...zoom, `${stream} #99`].join('\n')
      }
      // The lookahead leaves the name out of the match, so that the number alone remains.
      const [headphones] = /^\d+(?=\theadphones\t)/m.exec(await list('sinks'))!
      const [microphone] = /^\d+(?=\tmicrophone\t)/m.exec(await list('sources'))!
      await runApp('music', 'plays', 'speakers', { 'media.name': title('Sink Input', 'Sink', headphones) })
      await runApp('screen-recorder', 'records', 'speakers.monitor', { 'media.name': title('Source Output', 'Source', microphone) })
      await runApp('zoom', 'plays', 'speakers')
      expect([await outputTypeFor('zoom.exe'), await appsAtMicrophone()]).toEqual(['speaker', []])
    })

    it('notices a call beside a program of any name', async () => {
      for (const name of ['say\t"hi"\\', 'Gespräch', 'zoom']) await runApp(name, 'records', 'microphone')
      // The server's JSON keeps other letters than those of ASCII to itself.
      expect(await appsAtMicrophone()).toEqual(['(null).exe', 'say\t"hi"\\.exe', 'zoom.exe'])
    })

    it('listens to an output of any name, which is no microphone', async () => {
      const [kitchen, hall] = [await addOutput('Küche'), await addOutput('Gästezimmer')]
      const speech = await sound.speech('In the kitchen.')
      const expectToHear = async (heard: () => Buffer, output: string) =>
        eventually(async () => {
          heard()
          await run('paplay', [`--device=${output}`, speech])
          expect(loudness(heard())).toBeGreaterThan(SPEECH)
        })
      // Zoom is followed from the start but does not play yet, so the default output is heard
      // first and the hall after zoom begins there.
      const { heard } = await capture(() => ['--follow-process', 'zoom.exe'])
      await run('pactl', ['set-default-sink', kitchen])
      await expectToHear(heard, kitchen)
      await runApp('zoom', 'plays', hall)
      await expectToHear(heard, hall)
      await runApp('screen-recorder', 'records', `${hall}.monitor`)
      expect(await appsAtMicrophone()).toEqual([])
    })
  })
})
