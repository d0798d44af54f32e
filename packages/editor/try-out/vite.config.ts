import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** The editor without the app. It is a page for the people who build it, and for its tests and its benchmark. */
export default defineConfig({
  base: './',
  plugins: [react(), tailwindcss()],
  build: { outDir: '../../../dist/editor-try-out', emptyOutDir: true, target: 'es2024', chunkSizeWarningLimit: 1600 }
})
