/*
 * Pins down the derived device id, the number of hardware reads and the parsing of ioreg's output,
 * with canned answers in place of the hardware.
 */
import { expect, it } from 'vitest'
import { parseIoPlatformUuid, readStableDeviceId } from './device-id.ts'

const HARDWARE_UUID = '4C4C4544-0042-3510-8052-B7C04F4E3332'

/**
 * Each read takes the next answer, and undefined once they run out.
 */
const reading = (...answers: (string | undefined)[]) => readStableDeviceId(() => Promise.resolve(answers.shift()))

it('gives a Mac the id that it has always had, however its hardware spells its own', async () => {
  const ids = await Promise.all([reading(`${HARDWARE_UUID}\n`), reading(HARDWARE_UUID.toLowerCase()), reading(undefined, HARDWARE_UUID)])
  expect(new Set(ids)).toEqual(new Set(['454d1f0f-a97e-50ae-9d24-36f57caa49cd']))
})

// The third answer is valid, so undefined shows that it was never requested.
it('asks the hardware twice, and no more', async () => {
  expect(await reading(undefined, undefined, HARDWARE_UUID)).toBeUndefined()
})

// In the second row the quoted value is found but has one digit too many.
it.each([
  [`  "IOPlatformSerialNumber" = "C02"\n  "IOPlatformUUID" = "${HARDWARE_UUID}"\n`, HARDWARE_UUID],
  [`"IOPlatformUUID"="${HARDWARE_UUID}0"`, undefined],
  ['"IOPlatformSerialNumber" = "C02"', undefined]
])('finds the hardware UUID in %j', (output, uuid) => {
  expect(parseIoPlatformUuid(output)).toBe(uuid)
})
