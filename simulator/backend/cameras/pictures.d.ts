/** A file of this folder as a data address, so that the built program needs no files beside it. */
declare module '*?url&inline' {
  const address: string
  export default address
}
