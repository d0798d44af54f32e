/// <reference types="vite/client" />
import { createRoot } from 'react-dom/client'
import '../styles/kit.css'
import { Gallery } from './gallery.tsx'

// `createRoot` throws without an element, so the page needs `#gallery`.
createRoot(document.getElementById('gallery')!).render(<Gallery />)
