import { getCurrentScope, onScopeDispose } from 'vue'

/** `any`: requests that are already running are sent again, too. `perhaps`: they aren't. */
export type ChangeCertainty = 'any' | 'perhaps'

/**
 * Tells the rooms that something may have changed at the service without a write of this page, for example because the
 * page came back, a new day began, the network returned, another tab wrote or a job ended. Whoever notices it calls
 * `publishNews`; each room says once, with `onNews`, what it reads again. Writes of this page list what they touch
 * instead.
 */
export interface News {
  /** Runs and sessions. `recent`: only the days around today are checked for changes. */
  training: 'recent' | 'any'
  /** The runner's profile and settings, and what the coach remembers about them */
  profile: ChangeCertainty
  /** The runner's teams, and their answers to requests to join */
  teams: ChangeCertainty
  /** Injuries of the runner and of team mates */
  injuries: ChangeCertainty
}
type Subject = keyof News
type Reader = (what: never) => unknown

const readers = new Map<Subject, Set<Reader>>()

/** Within a component it stops by itself when the component is unmounted. */
export function onNews<S extends Subject>(subject: S, readAgain: (what: News[S]) => unknown) {
  const subjectReaders = readers.get(subject) ?? new Set<Reader>()
  readers.set(subject, subjectReaders.add(readAgain))
  const stop = () => void subjectReaders.delete(readAgain)
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}

export const publishNews = <S extends Subject>(subject: S, what: News[S]) =>
  readers.get(subject)?.forEach((readAgain) => void readAgain(what as never))
