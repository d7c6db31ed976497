import { nativePlugins } from './app'
import { isAndroidWebView, isIphoneOrIpad } from './platform'
import type { PickedFile } from './plugins'

/**
 * The `accept` of a file input that names endings, such as `.fit,.gpx`. Some browsers must offer all files to offer these,
 * so check what was chosen.
 */
export function acceptedTypes(endings: string): string | undefined {
  // iPhones grey out files whose type they don't know, unless any data is accepted.
  if (isIphoneOrIpad()) return `${endings},application/octet-stream`
  // Web views take the first ending for a type, which no file has.
  return isAndroidWebView() ? undefined : endings
}

// ---- The phone's own pickers for photos and files, only for the native app ----

/** Every count but 1 lets the runner choose any number, for which the plug-in takes 0. */
const limitOf = (count: number) => (count === 1 ? 1 : 0)

export async function pickImages(count = 1): Promise<File[]> {
  const { files } = await (await nativePlugins()).FilePicker.pickImages({ limit: limitOf(count) })
  return Promise.all(files.map(toPickedFile))
}

export const pickSingleImage = async (): Promise<File | null> => (await pickImages(1))[0] ?? null

export async function pickFiles(types: string[], count = 0): Promise<File[]> {
  const { files } = await (await nativePlugins()).FilePicker.pickFiles({ types, limit: limitOf(count) })
  return Promise.all(files.map(toPickedFile))
}

export async function toPickedFile(picked: PickedFile): Promise<File> {
  return new File([await contentOf(picked)], picked.name, {
    type: picked.mimeType,
    lastModified: picked.modifiedAt ?? Date.now(),
  })
}

async function contentOf({ blob, path, data }: PickedFile): Promise<BlobPart> {
  if (blob) return blob
  if (path) {
    const { Capacitor } = await nativePlugins()
    const answer = await fetch(Capacitor.convertFileSrc(path))
    if (!answer.ok) throw new Error(`failed-to-read-picked-file:${answer.status}`)
    return answer.blob()
  }
  if (data === undefined) throw new Error('picked-file-missing-data')
  const bytes = atob(data.slice(data.lastIndexOf(',') + 1))
  return Uint8Array.from(bytes, (character) => character.charCodeAt(0))
}

/** What went wrong in a picker; null if the runner closed it */
export function classifyPickerError(error: unknown): 'permission' | 'read-failed' | 'native-picker' | null {
  const text = String((error as Error | null)?.message ?? error).toLowerCase()
  const says = (...words: string[]) => words.some((word) => text.includes(word))
  if (says('cancel', 'user aborted', 'dismissed')) return null
  if (says('permission')) return 'permission'
  return says('failed-to-read-picked-file', 'picked-file-missing-data') ? 'read-failed' : 'native-picker'
}

/** Empty if the runner closed the picker */
export function pickerErrorText(error: unknown, fallback: string): string {
  const kind = classifyPickerError(error)
  if (kind === null) return ''
  if (kind === 'permission') return '无文件访问权限，请授权后重试'
  return kind === 'read-failed' ? '文件读取失败，请重选' : fallback
}
