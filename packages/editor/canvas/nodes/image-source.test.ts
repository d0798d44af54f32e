/*
 * Checks for each source what becomes of it in a note, and in a summary where foreign pictures
 * wait for a click.
 */
import { expect, it } from 'vitest'
import { fateOfPicture } from './image-source.ts'

/**
 * The whole origin counts: the same host on port 4811 is withheld below.
 */
const webAppUrl = 'http://localhost:4810'

it.each([
  ['data:image/png;base64,AA', 'shown', 'shown'],
  ['http://localhost:4810/files/a.png', 'shown', 'shown'],
  ['https://pictures.test/a.png', 'shown', 'asked'],
  ...[
    'http://pictures.test/a.png',
    'http://localhost:4811/a.png',
    'https://localhost/a.png',
    'https://127.1/a.png',
    'https://0x7f000001/a.png',
    'https://2130706433/a.png',
    'https://10.0.0.8/a.png',
    'https://172.20.1.1/a.png',
    'https://192.168.1.1/a.png',
    'https://169.254.169.254/latest',
    'https://[::1]/a.png',
    'https://[::ffff:127.0.0.1]/a.png',
    'https://printer/a.png',
    'https://printer.local./a.png',
    'file:///etc/passwd',
    '//server/share.png',
    '/a.png'
  ].map((src) => [src, 'withheld', 'withheld'] as const),
  [7, 'withheld', 'withheld']
] as const)('lets %s be %s in a note and %s in a summary', (src, inNote, inSummary) => {
  expect([fateOfPicture(src, { webAppUrl }), fateOfPicture(src, { webAppUrl, asksFirst: true })]).toEqual([inNote, inSummary])
})
