import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

/** The gallery is a page for the people who build the app and never part of it. */
export default defineConfig({
  base: './',
  plugins: [react(), tailwindcss()],
  build: { outDir: '../../../../dist/gallery', emptyOutDir: true, target: 'es2024' }
})
