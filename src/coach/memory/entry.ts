import type { ErrorTexts } from '@/lib/requests/errors'
import type { ApiEnvelope } from '@/lib/requests/envelope'

/** What the runner can edit of a fact or a note */
export interface EntryTexts {
  text: string
  /** Only for judgments: what they are based on */
  basis?: string
}

/** What `MemoryEditor` needs to edit an entry */
export interface EditableEntry {
  /** Identifies the entry in saved drafts: memory-fact:12 */
  name: string
  entry: EntryTexts
  label: string
  longest: number
  /** Reads the entry again, because the coach or another device may have changed it; null if it is gone. */
  latest: () => Promise<EntryTexts | null>
  save: (entry: EntryTexts) => Promise<ApiEnvelope<unknown>>
  /** Shared by all changes to entries of the same kind */
  writing: {
    texts: ErrorTexts
    touches: () => readonly (readonly unknown[])[]
    onFailed: () => unknown
  }
}
