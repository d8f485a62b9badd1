/** What whoever runs the suite has to mend; the message tells it in a sentence. */
export class CannotStart extends Error {}

export const giveUp = (error: unknown): never => {
  console.error(error instanceof CannotStart ? error.message : error)
  process.exit(1)
}
