/** What a page may import besides code. Every room's TypeScript settings include this file, so a room without files builds too. */
declare module '*.css'
declare module '*.svg' {
  const address: string
  export default address
}
declare module '*.png' {
  const address: string
  export default address
}

/** A file as its text. */
declare module '*?raw' {
  const text: string
  export default text
}

/** A stylesheet, built, as its text. */
declare module '*?inline' {
  const text: string
  export default text
}
