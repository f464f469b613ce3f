let changesUnderWay: Promise<unknown> = Promise.resolve()

/** The backend gives a change of the setup to the project that is open when it gets to it. */
export function ofOpenProject<Result>(change: Promise<Result>): Promise<Result> {
  changesUnderWay = Promise.allSettled([changesUnderWay, change])
  return change
}

/** Ends when no change of the setup is under way any more, whatever came of it. */
export const setupChangesSettled = () => changesUnderWay
