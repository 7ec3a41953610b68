declare module '*.wav' {
  const address: string
  export default address
}

/** A module's own style sheet. A page loads the sheets of the modules that it imports. */
declare module '*.css'
