import { isWholeNumber } from '@/lib/checks'

/** The id of the thought that a public address shows; null for every other address */
export function thoughtIdIn({ pathname }: Pick<URL, 'pathname'>): number | null {
  const id = Number(/\/s\/thought\/(\d+)(?:\/|$)/.exec(pathname)?.[1])
  return isWholeNumber(id) ? id : null
}
