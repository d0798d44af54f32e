import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** Every folder with an `index.html` is a page of its own. */
const pages = ['app', ...readdirSync('renderer/auxiliary').map((folder) => join('auxiliary', folder))]
  .map((folder) => join('renderer', folder, 'index.html'))
  .filter((page) => existsSync(page))

/** The pages of the app's windows. */
export default defineConfig({
  root: 'renderer',
  // The main process serves the pages, and only relative addresses hold wherever it puts them.
  base: './',
  plugins: [react(), tailwindcss()],
  build: {
    outDir: '../dist/pages',
    emptyOutDir: true,
    target: 'es2024',
    modulePreload: { polyfill: false },
    rolldownOptions: { input: pages }
  }
})
