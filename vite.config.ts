import { existsSync, readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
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

/** The pages of the app's windows. */
export default defineConfig({
  root: 'renderer',
  // The main process serves the pages, and only relative addresses hold wherever it puts them.
  base: './',
  plugins: [react(), tailwindcss(), developmentSettings],
  build: {
    outDir: '../dist/pages',
    // An app that is still running loads its pages from the earlier build.
    emptyOutDir: false,
    target: 'es2024',
    modulePreload: { polyfill: false },
    // In KB. The pages come from the disk, and `npm run bench` tells how much script the first one needs.
    chunkSizeWarningLimit: 1200,
    rolldownOptions: { input: pages }
  }
})
