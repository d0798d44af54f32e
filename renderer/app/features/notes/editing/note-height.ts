/**
 * With it a short note fills its page to the pixel. More would let an empty page scroll; less would let a notice above the text push
 * that down.
 */
export const NOTE_HEIGHT = 'min-h-[calc(100vh-19.625rem)]'
