/*
 * Prepares the machine, builds the app and the chosen benchmarks, then runs these one after
 * another, each in a Node process of its own. They share one virtual display, whose environment is
 * handed to each process. Beside each run the machine's load is watched and described afterwards.
 */
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { installNpmPackages } from './npm-packages.mjs'
import { installSystemPrograms } from './system-programs.mjs'
import { startVirtualDisplay } from './virtual-display.mjs'

// Runs the benchmarks in `bench/` that are named, else all, against a fresh build and on a display of their own.
const wanted = process.argv.slice(2)
installNpmPackages()
const isWanted = (/** @type {string} */ name) => wanted.length === 0 || wanted.includes(name)
/**
 * Naming only `echo` also asks for the speech programs, as does naming nothing.
 */
const withSpeech = isWanted('speech') || isWanted('echo')
const missing = installSystemPrograms(withSpeech ? ['app', 'virtual display', 'speech benchmark'] : ['app', 'virtual display'])
if (missing) throw new Error(missing)

const { build } = await import('./build.mjs')
/**
 * Imported only now: a static import would look for esbuild before the npm packages are installed.
 */
const esbuild = await import('esbuild')
await build()
const benchmarks = readdirSync('bench').filter((file) => file.endsWith('.ts') && isWanted(file.replace('.ts', '')))
// With `outbase` the helper lands in `dist/bench/support/` even when no benchmark matches and it
// is the only entry.
await esbuild.build({
  entryPoints: [...benchmarks.map((file) => `bench/${file}`), 'bench/support/machine-load.ts'],
  outbase: 'bench',
  outdir: 'dist/bench',
  bundle: true,
  packages: 'external',
  platform: 'node',
  format: 'esm'
})

/** @type {{ watchLoad(): () => string }} */
const { watchLoad } = await import(new URL('../dist/bench/support/machine-load.js', import.meta.url).href)

const display = await startVirtualDisplay()
for (const file of benchmarks) {
  const script = `dist/bench/${file.replace(/ts$/, 'js')}`
  const describeLoad = watchLoad()
  const { status } = spawnSync(process.execPath, [script], { stdio: 'inherit', env: { ...process.env, ...display.environment } })
  console.log(describeLoad())
  // A benchmark that fails doesn't keep the rest from running.
  if (status !== 0) process.exitCode = 1
}
await display.stop()
