/** The name itself, or with a number where another thing has it already. */
export function numberedName(name: string, isTaken: (candidate: string) => boolean) {
  let free = name
  for (let number = 2; isTaken(free); number++) free = `${name} (${number})`
  return free
}
