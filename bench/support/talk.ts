import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'

const NUMBERS = ['ten', 'twenty', 'thirty', 'forty', 'fifty', 'sixty', 'seventy', 'eighty', 'ninety']

/** Both sides speak in turn until the call ends. Each sentence is another, since the transcript shows no live line that it has saved already. */
export async function talk(sound: VirtualSound, call: AbortSignal): Promise<void> {
  for (let turn = 0; !call.aborted; turn++) {
    const [people, months] = [NUMBERS[turn % NUMBERS.length], NUMBERS[Math.floor(turn / NUMBERS.length) % NUMBERS.length]]
    await sound.say(`We would like to see the price for ${people} people and ${months} months.`, turn % 2 ? 'room' : 'speakers')
  }
}
