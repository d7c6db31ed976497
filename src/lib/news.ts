import { getCurrentScope, onScopeDispose } from 'vue'

/** Something changed, or an answer is merely some minutes old and perhaps no longer right. */
export type Certainty = 'any' | 'perhaps'

/**
 * Something changed at the service, and not by a write of this page: the page came back, a day began, the network
 * returned, another tab wrote, a job ended. Whoever hears of it tells here; a room says once what it reads again. Own
 * writes say what they touched themselves.
 */
export interface News {
  /** Runs and sessions: perhaps of the last days, or of any */
  training: 'recent' | 'any'
  /** The runner's own words about themselves, and their settings */
  profile: Certainty
  /** Who belongs to the runner's teams, and what became of a wish to join one */
  teams: Certainty
  /** What was answered to the runner's injuries, or to a teammate's */
  injuries: Certainty
}
type Subject = keyof News
type Reader = (what: never) => unknown

const readers = new Map<Subject, Set<Reader>>()

/** Within a component it ends with that. */
export function onNews<S extends Subject>(subject: S, readAgain: (what: News[S]) => unknown) {
  const those = readers.get(subject) ?? new Set<Reader>()
  readers.set(subject, those.add(readAgain))
  const stop = () => void those.delete(readAgain)
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}

export const publishNews = <S extends Subject>(subject: S, what: News[S]) =>
  readers.get(subject)?.forEach((readAgain) => void readAgain(what as never))
