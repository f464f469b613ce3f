/** Vite hands over the text of files that run in a page. */
declare module '*?raw' {
  const text: string
  export default text
}
