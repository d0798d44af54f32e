export * from './capture-frame-preview.tsx'
export * from './format-transcript.ts'
export * from './merge-transcript-entries.ts'
export * from './speaker-names-prompt-banner.tsx'
