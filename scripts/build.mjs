import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { argv } from 'node:process'
import { fileURLToPath } from 'node:url'
import { stateOfFiles } from './file-state.mjs'

/** Builds what changed since the last build. With `packaged` it makes the build for users, its settings baked in. */
export async function build({ packaged = false } = {}) {
  const settings = packaged ? bakedSettings() : {}
  // Otherwise files of earlier builds stay: an app that is still running may yet load them.
  if (packaged) {
    rmSync('dist', { recursive: true, force: true })
    cpSync('native/browser-host/kiroa-browser-host', 'dist/native/browser-host/kiroa-browser-host')
    cpSync('native/audio/audio-capture-linux', 'dist/native/audio/audio-capture-linux')
    cpSync('build/icon.ico', 'dist/tray.ico')
    // The Messages reader's SQLite is a native module, which no bundle can hold.
    const sqlite = process.platform === 'darwin' ? ['libsql', '@libsql', '@neon-rs/load', 'detect-libc'] : []
    for (const name of sqlite) cpSync(`node_modules/${name}`, `dist/node_modules/${name}`, { recursive: true })
  }
  await Promise.all([
    buildIfChanged('scripts', ['main', 'native', 'bridges', 'shared', 'packages'], settings, () => buildScripts(settings)),
    buildIfChanged('pages', ['renderer', 'shared', 'packages', 'build', 'vite.config.ts'], {}, buildPages),
    buildIfChanged('extension', ['extension', 'shared'], settings, () => buildExtension(settings)),
    packaged || buildIfChanged('backend', ['backend', 'packages'], {}, buildBackend)
  ])
}

/**
 * @param {string} part
 * @param {string[]} sources the files and folders it is built from
 * @param {Record<string, string>} settings
 * @param {() => Promise<void>} buildPart
 */
async function buildIfChanged(part, sources, settings, buildPart) {
  const record = `dist/.built/${part}`
  const state = stateOfFiles([...sources, 'package.json', 'package-lock.json', 'scripts/build.mjs']) + JSON.stringify(settings)
  if (existsSync(record) && readFileSync(record, 'utf8') === state) return
  // A build that breaks off leaves no record, so the next one starts over.
  rmSync(record, { force: true })
  await buildPart()
  mkdirSync('dist/.built', { recursive: true })
  writeFileSync(record, state)
}

/** Most of the X client's package, which would be read at every start: a server, its keys, and extensions for which nobody asks. */
const UNUSED_OF_X11 = [
  'xserver/*',
  'keysyms.js',
  ...['apple-wm', 'dri3', 'glx', 'present', 'record', 'sync', 'xinput', 'xkb', 'xv'].map((extension) => `ext/${extension}.js`)
].map((part) => `./node_modules/x11/lib/${part}`)

/** @satisfies {import('esbuild').BuildOptions} */
const node = {
  bundle: true,
  logLevel: 'silent',
  format: 'esm',
  platform: 'node',
  target: 'node20',
  external: UNUSED_OF_X11,
  // CommonJS packages call `require`, which a module doesn't have.
  banner: { js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);" }
}

/** @param {Record<string, string>} settings */
async function buildScripts(settings) {
  const esbuild = await import('esbuild')
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'))
  /** @satisfies {import('esbuild').BuildOptions} */
  const page = { bundle: true, logLevel: 'silent', format: 'iife', target: 'es2024', define: settings }
  await Promise.all([
    // What is imported on demand, such as the error reporter, becomes a file of its own, read when it is needed.
    esbuild.build({
      ...node,
      define: { ...settings, 'process.env.BUILD_VERSION': JSON.stringify(version) },
      entryPoints: ['main/main.ts', ...scriptsIn('main/workers')],
      outbase: 'main',
      outdir: 'dist/main',
      splitting: true
    }),
    esbuild.build({ ...node, entryPoints: ['native/shell/window-cover.ts', 'native/shell/window-lookout.ts'], outdir: 'dist/shell' }),
    esbuild.build({ ...page, entryPoints: scriptsIn('bridges'), outdir: 'dist/bridges', globalName: 'bridge' }),
    esbuild.build({ ...page, entryPoints: ['native/page-runtime/page-runtime.ts'], outdir: 'dist/shell', globalName: 'pageRuntime' }),
    esbuild.build({ ...page, entryPoints: ['native/page-runtime/frame-runtime.ts'], outdir: 'dist/shell' })
  ])
}

/** @param {Record<string, string>} settings */
async function buildExtension(settings) {
  const esbuild = await import('esbuild')
  await esbuild.build({
    bundle: true,
    logLevel: 'silent',
    define: { NATIVE_HOST_NAME: settings['process.env.KIROA_NATIVE_HOST_NAME'] ?? 'undefined' },
    entryPoints: ['extension/background.ts', 'extension/content.ts'],
    outdir: 'dist/extension'
  })
  cpSync('extension/manifest.json', 'dist/extension/manifest.json')
}

async function buildBackend() {
  const esbuild = await import('esbuild')
  await esbuild.build({ ...node, entryPoints: ['backend/main.ts', 'backend/start-backend.ts'], outdir: 'dist/backend' })
}

async function buildPages() {
  const vite = await import('vite')
  // Test runs set another value, with which the libraries would build their slow variants into the pages.
  const { NODE_ENV = '' } = process.env
  process.env.NODE_ENV = 'production'
  await vite.build({ logLevel: 'warn' })
  process.env.NODE_ENV = NODE_ENV
}

/** @param {string} folder */
function scriptsIn(folder) {
  if (!existsSync(folder)) return []
  return readdirSync(folder)
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .map((file) => `${folder}/${file}`)
}

/**
 * The environment's values of all build settings, as the text that replaces each of them in the code. One that isn't set
 * is replaced too, so that nobody can set it when the app runs.
 */
function bakedSettings() {
  const table = readFileSync('main/core/build-settings.ts', 'utf8')
  const names = [...table.matchAll(/^ +(\w+): process\.env\.\1\b/gm)].map(([, name]) => String(name))
  if (names.length === 0) throw new Error('Found no build settings in main/core/build-settings.ts.')
  const commit = spawnSync('git', ['rev-parse', '--verify', '--quiet', 'HEAD'], { encoding: 'utf8' }).stdout?.trim()
  /** @type {NodeJS.ProcessEnv} */
  const values = { KIROA_BUILD_SHA: commit, ...process.env }
  const baked = names.map((name) => [`process.env.${name}`, JSON.stringify(values[name]) ?? 'undefined'])
  return { ...Object.fromEntries(baked), 'process.env.BUILD_PACKAGED': '"true"' }
}

if (argv[1] === fileURLToPath(import.meta.url)) {
  await build({ packaged: argv.includes('--packaged') }).catch((error) => {
    console.error(error.message)
    process.exitCode = 1
  })
}
