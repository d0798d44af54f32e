import { posix } from 'node:path'

/**
 * The floors of the two big rooms, each with the folders and files that stand on the ground and on the top. The rest is the middle.
 * @type {Record<string, { ground: string[], top: string[] }>}
 */
const ROOMS = {
  'renderer/app/': { ground: ['base'], top: ['window', 'main.tsx'] },
  'main/': { ground: ['core'], top: ['start-up', 'main.ts'] }
}

/** @typedef {{ from: string, to: string }} Import */

/**
 * The files of this project that a source file names, whether it imports them at once, later, or only their types.
 * @param {string} file
 * @param {string} source
 * @returns {Import[]}
 */
export function importsOf(file, source) {
  return [...source.matchAll(/\b(?:from|import)\s*\(?\s*'((?:\.\.?\/|#)[^']+)'/g)].map(([, name = '']) => ({
    from: file,
    to: name.startsWith('#') ? name.slice(1) : posix.join(posix.dirname(file), name)
  }))
}

/**
 * What is wrong with these imports, a sentence each.
 * @param {Import[]} imports
 */
export function findFaults(imports) {
  const upwards = imports.filter(({ from, to }) => floorOf(from) < floorOf(to))
  const circle = findCircleOfFeatures(imports)
  return [
    ...upwards.map(({ from, to }) => `${from} imports upwards: ${to}`),
    ...(circle ? [`Features import one another in a circle:${circle.map(({ from, to }) => `\n  ${from} imports ${to}`).join('')}`] : [])
  ]
}

/**
 * Not a number outside the two rooms, which compares as neither above nor below.
 * @param {string} file
 */
function floorOf(file) {
  for (const [room, { ground, top }] of Object.entries(ROOMS)) {
    if (!file.startsWith(room)) continue
    const [name = ''] = file.slice(room.length).split('/')
    if (ground.includes(name)) return 0
    return top.includes(name) ? 2 : 1
  }
  return NaN
}

/** @param {string} file */
function featureOf(file) {
  return /^renderer\/app\/features\/([^/]+)\//.exec(file)?.[1]
}

/**
 * @param {Import[]} imports
 * @returns {Import[] | undefined}
 */
function findCircleOfFeatures(imports) {
  const between = imports.filter(({ from, to }) => featureOf(from) && featureOf(to) && featureOf(from) !== featureOf(to))
  const cleared = new Set()

  /** @type {(feature: string | undefined, way: Import[]) => Import[] | undefined} */
  const follow = (feature, way) => {
    const start = way.findIndex(({ from }) => featureOf(from) === feature)
    if (start >= 0) return way.slice(start)
    if (cleared.has(feature)) return undefined
    for (const step of between.filter(({ from }) => featureOf(from) === feature)) {
      const circle = follow(featureOf(step.to), [...way, step])
      if (circle) return circle
    }
    cleared.add(feature)
    return undefined
  }

  return between.map(({ from }) => follow(featureOf(from), [])).find(Boolean)
}
