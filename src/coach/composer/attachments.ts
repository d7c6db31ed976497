import { finiteNumberOrNull, recordsIn, textOrNull } from '@/lib/checks'

/** A file that was uploaded for a message */
export interface Attachment {
  id: number
  contentType: string | null
  fileName: string | null
  sizeBytes: number | null
}

/** What can go with a message besides pictures */
export interface ComposerExtra {
  label: string
  /** Where it can come from: 馆藏 / 上传 / 划线 */
  hint: string
  /** Something was added and is in use. */
  isOn: boolean
  add: () => void
}

export const attachmentsOf = (value: unknown): Attachment[] =>
  recordsIn(value)
    .filter(({ id }) => id !== undefined && id !== null && Number.isFinite(Number(id)))
    .map(({ id, contentType, fileName, sizeBytes }) => ({
      id: Number(id),
      contentType: textOrNull(contentType),
      fileName: textOrNull(fileName),
      sizeBytes: finiteNumberOrNull(sizeBytes),
    }))
