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
  const circle = findCircle(imports)
  return [
    ...upwards.map(({ from, to }) => `${from} imports upwards: ${to}`),
    ...(circle ? [`Folders import one another in a circle:${circle.map(({ from, to }) => `\n  ${from} imports ${to}`).join('')}`] : [])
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

/**
 * The feature of the page, or the service of the main process, that a file belongs to.
 * @param {string} file
 */
function subjectOf(file) {
  return /^(?:renderer\/app\/features|main)\/[^/]+(?=\/)/.exec(file)?.[0]
}

/**
 * @param {Import[]} imports
 * @returns {Import[] | undefined}
 */
function findCircle(imports) {
  const between = imports.filter(({ from, to }) => subjectOf(from) && subjectOf(to) && subjectOf(from) !== subjectOf(to))
  const cleared = new Set()

  /** @type {(subject: string | undefined, way: Import[]) => Import[] | undefined} */
  const follow = (subject, way) => {
    const start = way.findIndex(({ from }) => subjectOf(from) === subject)
    if (start >= 0) return way.slice(start)
    if (cleared.has(subject)) return undefined
    for (const step of between.filter(({ from }) => subjectOf(from) === subject)) {
      const circle = follow(subjectOf(step.to), [...way, step])
      if (circle) return circle
    }
    cleared.add(subject)
    return undefined
  }

  return between.map(({ from }) => follow(subjectOf(from), [])).find(Boolean)
}
