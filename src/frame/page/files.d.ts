declare module '*.wav' {
  const address: string
  export default address
}

/** A module's own style sheet; a page gets those of the modules that it uses. */
declare module '*.css'
