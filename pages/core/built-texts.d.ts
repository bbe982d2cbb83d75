/** Scripts that the build bundles for the frames of canvases, each as one text. */
declare module 'virtual:canvas/*' {
  const script: string
  export default script
}

/** A file as an address that holds it. */
declare module '*?inline' {
  const address: string
  export default address
}

interface Document {
  /** Not in every browser. */
  readonly featurePolicy?: { features(): string[] }
}
