import type { ErrorTexts } from '@/lib/requests/errors'
import type { ApiEnvelope } from '@/lib/requests/envelope'

/** What can be mended of a fact or a note */
export interface Entry {
  text: string
  /** What a judgment rests on; other entries have none. */
  basis?: string
}

/** How an entry is mended */
export interface Mending {
  /** What is edited, and which one: memory-fact:12 */
  name: string
  entry: Entry
  label: string
  longest: number
  /** As it stands now: the coach or another device may have gone on with it. Null where it is gone. */
  latest: () => Promise<Entry | null>
  save: (entry: Entry) => Promise<ApiEnvelope<unknown>>
  /** What all changes of such entries have in common */
  writing: {
    texts: ErrorTexts
    touches: () => readonly (readonly unknown[])[]
    onFailed: () => unknown
  }
}
