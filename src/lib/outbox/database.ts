import { RequestError } from '../requests/request-error'

const PATIENCE_MS = 5000

/**
 * Opens a database on first use. On some phones it takes for ever: after 5 seconds, its users get a `RequestError`, as
 * without a network, until it has opened after all. With `isPatient`, they go on waiting.
 */
export function openOnce<Database>(connect: (onClosed: () => void) => Promise<Database>) {
  let opening: Promise<Database> | undefined
  let late: Promise<never>
  const forget = () => {
    opening = undefined
  }
  return (isPatient = false): Promise<Database> => {
    if (!opening) {
      opening = connect(forget)
      opening.catch(forget)
      late = new Promise((_, reject) => setTimeout(reject, PATIENCE_MS, new RequestError('timeout')))
      late.catch(() => {})
    }
    return isPatient ? opening : Promise.race([opening, late])
  }
}
