/// <reference types="node" />
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

type Scheme = 'light' | 'dark'

/**
 * Both sheets become one text, so a token in one can refer to a name that the other declares.
 */
const sheets = ['palette.css', 'tokens.css'].map((file) => readFileSync(new URL(file, import.meta.url), 'utf8')).join('\n')
/**
 * Finds only declarations written as `--name: value;` with one space after the colon. Where a name
 * is declared twice, the later value wins.
 */
const declarations = new Map([...sheets.matchAll(/--([\w-]+): ([^;]+);/g)].map(([, name, value]) => [name, value]))

/** The colour that a token has in a scheme, as red, green and blue. */
function colorOf(token: string, scheme: Scheme): number[] {
  const value = declarations.get(token)
  if (!value) throw new Error(`There is no token ${token}`)
  // Takes the half of `light-dark(…, …)` that belongs to the scheme. A value without it serves
  // both schemes.
  const inScheme = /^light-dark\((.+), (.+)\)$/.exec(value)?.[scheme === 'light' ? 1 : 2] ?? value
  const other = /^var\(--(.+)\)$/.exec(inScheme)?.[1]
  // A value that is nothing but a `var()` is looked up in turn, in the same scheme, until a colour
  // is reached.
  if (other) return colorOf(other, scheme)
  // Skips the `#` and reads pairs of hex digits, so colours need all six: `#ff8000` gives 255, 128
  // and 0.
  return [1, 3, 5].map((start) => Number.parseInt(inScheme.slice(start, start + 2), 16))
}

/** From 1, where nothing can be read, to 21, black on white. */
function contrast(text: string, surface: string, scheme: Scheme): number {
  // The lighter one goes first whichever of the two is the text, so the ratio never drops below 1.
  const [lighter, darker] = [luminance(colorOf(text, scheme)), luminance(colorOf(surface, scheme))].sort((one, other) => other - one)
  // White has luminance 1 and black 0, which gives 1.05 / 0.05 = 21.
  return (lighter! + 0.05) / (darker! + 0.05)
}

function luminance(color: number[]): number {
  // Turns each sRGB part into linear light. The curve is a straight line near black, which here
  // covers parts up to 10 of 255.
  const [red, green, blue] = color.map((part) => (part / 255 <= 0.04045 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4))
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

/** Surfaces with the texts that stand on them. */
const pairs = [
  ...['background-primary', 'background-secondary', 'background-tertiary', 'background-navigation', 'toggle-hover'].flatMap((surface) => [
    [surface, 'text-primary'],
    [surface, 'text-secondary']
  ]),
  ...['link', 'error', 'success', 'warning', 'ai'].map((kind) => ['background-primary', `text-${kind}`]),
  ...['button-default-default', 'button-default-hover', 'button-destructive-default', 'text-error', 'text-success'].map((fill) => [
    fill,
    'text-inverse'
  ]),
  ...['information', 'warning', 'error', 'success'].map((kind) => [`alert-${kind}-background`, `alert-${kind}-label`]),
  ...[...declarations.keys()]
    .filter((name) => /^color-ui-(badge|avatar)-.+-background$/.test(name!))
    .map((background) => [background!, background!.replace(/background$/, 'label')])
] as [surface: string, text: string][]

const LEAST_CONTRAST = 4.5

it.each(['light', 'dark'] as const)('every text can be read on its surface in the %s scheme', (scheme) => {
  // Gathers the pairs that fail instead of stopping at the first, so a failing run names them all.
  const tooFaint = pairs.filter(([surface, text]) => contrast(text, surface, scheme) < LEAST_CONTRAST)
  expect(tooFaint).toEqual([])
})
