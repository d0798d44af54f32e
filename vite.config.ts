import { existsSync, readdirSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

/** Every folder with an `index.html` is a page of its own. */
const pages = ['app', ...readdirSync('renderer/auxiliary').map((folder) => join('auxiliary', folder))]
  .map((folder) => resolve('renderer', folder, 'index.html'))
  .filter((page) => existsSync(page))

/** The main process writes these into the pages that it serves itself. */
const developmentSettings: Plugin = {
  name: 'development-settings',
  apply: 'serve',
  transformIndexHtml() {
    const webappUrl = process.env.KIROA_WEBAPP_URL ?? 'http://localhost:4810'
    const backend = { webappUrl, realtimeHost: new URL(webappUrl).host, analyticsHost: webappUrl, analyticsKey: 'development' }
    const settings = { appVersion: 'development', mode: 'development', ...backend }
    return [{ tag: 'meta', attrs: { name: 'kiroa-settings', content: JSON.stringify(settings) } }]
  }
}

/** In KB. The app shows nothing before it has read this script. */
const FIRST_SCRIPT_LIMIT = 1000

/** One import can bring a whole library into the main window's first script, and nobody would see it. */
const firstScriptLimit: Plugin = {
  name: 'first-script-limit',
  apply: 'build',
  generateBundle(_, files) {
    const chunks = Object.values(files).filter((file) => file.type === 'chunk')
    const first = new Set(chunks.filter(({ facadeModuleId }) => facadeModuleId === resolve('renderer/app/index.html')))
    // A set also goes through what is added on the way.
    for (const { imports } of first) for (const chunk of chunks) if (imports.includes(chunk.fileName)) first.add(chunk)
    const size = [...first].reduce((sum, { code }) => sum + Buffer.byteLength(code), 0) / 1000
    if (size <= FIRST_SCRIPT_LIMIT) return

    const modules = [...first].flatMap((chunk) => Object.entries(chunk.modules)).sort(([, a], [, b]) => b.renderedLength - a.renderedLength)
    const largest = modules
      .slice(0, 12)
      .map(([path, { renderedLength }]) => `${relative('.', path)} (${(renderedLength / 1000).toFixed()} KB)`)
    this.error(
      `The script that the main window reads before its first picture has grown to ${size.toFixed()} KB, over the ${FIRST_SCRIPT_LIMIT} KB ` +
        'that vite.config.ts allows. Find the import that brings in what the first picture does not need, and load that with `import()` ' +
        `where it is needed, or import only its type. The largest files in the script, before they are minified:\n${largest.join('\n')}`
    )
  }
}

/** The pages of the app's windows. */
export default defineConfig({
  root: 'renderer',
  // The main process serves the pages, and only relative addresses hold wherever it puts them.
  base: './',
  plugins: [react(), tailwindcss(), developmentSettings, firstScriptLimit],
  build: {
    outDir: '../dist/pages',
    // An app that is still running loads its pages from the earlier build.
    emptyOutDir: false,
    target: 'es2024',
    modulePreload: { polyfill: false },
    // In KB. The pages come from the disk, and the first script has a limit of its own.
    chunkSizeWarningLimit: 1200,
    rolldownOptions: { input: pages }
  }
})
