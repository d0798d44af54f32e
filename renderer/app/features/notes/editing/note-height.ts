/** With it a short note fills its page, and doesn't let that scroll. */
export const NOTE_HEIGHT = 'min-h-[calc(100cqh-16.875rem)]'
