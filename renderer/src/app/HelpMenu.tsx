export function HelpMenu() {
  return null
}
