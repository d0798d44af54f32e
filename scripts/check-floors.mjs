/*
 * Checks the imports of all TypeScript sources in `main` and `renderer/app` against the floor
 * rules, prints the faults and ends with 1 if there are any.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { findFaults, importsOf } from './floors.mjs'

const sources = ['main', 'renderer/app']
  .flatMap((room) => readdirSync(room, { recursive: true, encoding: 'utf8' }).map((file) => `${room}/${file.replaceAll('\\', '/')}`))
  .filter((file) => /\.tsx?$/.test(file) && !file.includes('/.types/'))

const faults = findFaults(sources.flatMap((file) => importsOf(file, readFileSync(file, 'utf8'))))
for (const fault of faults) console.error(fault)
process.exitCode = faults.length > 0 ? 1 : 0
