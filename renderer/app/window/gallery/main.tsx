/// <reference types="vite/client" />
import { createRoot } from 'react-dom/client'
import { Gallery, type Families } from '#packages/ui/gallery/gallery.tsx'
import './gallery.css'

/** Beside the kit, the pieces of the app that none of its screens shows. */
const families = import.meta.glob<Families[string]>('./families/*.tsx', { eager: true })

createRoot(document.getElementById('gallery')!).render(<Gallery moreFamilies={families} />)
