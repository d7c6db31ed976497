import { saveFileInMiniProgram } from '@/lib/api/mini-program-files'
import { useConfirmDialog } from '@/lib/confirm'
import {
  isAndroidApp,
  isAppleBrowser,
  isInMiniProgram,
  isIphoneWebApp,
  isMessengerBrowser,
  isNativeApp,
  nativePlugins,
} from '@/lib/host/native'
import { toast } from '@/lib/toast'
import { picturePanel, type PreviewedPicture } from './open'

/**
 * Exports files in the way that the host around the page allows: a share sheet, a download, the photo album, the
 * mini-program, or a picture that runners save with a long press.
 */

/**
 * `refused`: the host couldn't take the file, and the runner has already been told what to do. Null: nothing was
 * exported, for example because the runner closed the sheet.
 */
export type ExportResult = 'native' | 'web-share' | 'download' | 'album' | 'mini-program' | 'refused' | null

const LINK_LIFE_MS = 1000

function download(file: Blob, name: string): 'download' {
  const address = URL.createObjectURL(file)
  const link = Object.assign(document.createElement('a'), { href: address, download: name, hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(address), LINK_LIFE_MS)
  return 'download'
}

const saveInMiniProgram = async (file: Blob, name: string) =>
  (await saveFileInMiniProgram(file, name)) ? 'mini-program' : 'refused'

export const dataUrlOf = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(reader.result as string))
    reader.addEventListener('error', () => reject(reader.error))
    reader.readAsDataURL(file)
  })

/** For browsers that neither save nor share files, but save a picture after a long press */
export const showPicture = async (picture: Blob, texts?: Omit<PreviewedPicture, 'address'>) =>
  picturePanel.open({ address: await dataUrlOf(picture), ...texts })

/** On computers, the messenger's browser is treated like any other. */
const isMessengerOnPhone = () => isMessengerBrowser() && !/Macintosh|Windows NT/.test(navigator.userAgent)

const sayWhereToSave = () => toast.error('微信里存不了文件，请点右上角「···」用浏览器打开')

/** Ask this before a long download. If the answer is false, the runner has been told what to do. */
export function canTakeFiles(): boolean {
  if (isMessengerOnPhone()) sayWhereToSave()
  return !isMessengerOnPhone()
}

async function explainInMessenger(file: Blob): Promise<'refused'> {
  if (file.type.startsWith('image/')) await showPicture(file)
  else sayWhereToSave()
  return 'refused'
}

// ---- The phone's share sheet ----

/** Exported files stay here for the app that receives them, until the next export or the sign-out. */
const FOLDER = { path: 'exports', directory: 'CACHE' } as const
/** Divisible by 3, so that the base64 of all pieces can be joined */
const PIECE_BYTES = 3 * 2 ** 18

const base64Of = async (file: Blob) => (await dataUrlOf(file)).split(',')[1] ?? ''

export async function deleteExportedFiles() {
  const { Filesystem } = await nativePlugins()
  // The folder may not exist.
  await Filesystem.rmdir({ ...FOLDER, recursive: true }).catch(() => {})
}

async function writeToCache(file: Blob, name: string): Promise<string> {
  await deleteExportedFiles()
  const { Filesystem } = await nativePlugins()
  const place = { path: `${FOLDER.path}/${name}`, directory: FOLDER.directory }
  const first = await base64Of(file.slice(0, PIECE_BYTES))
  const { uri } = await Filesystem.writeFile({ ...place, data: first, recursive: true })
  for (let from = PIECE_BYTES; from < file.size; from += PIECE_BYTES) {
    // oxlint-disable-next-line no-await-in-loop -- one piece after the other
    await Filesystem.appendFile({ ...place, data: await base64Of(file.slice(from, from + PIECE_BYTES)) })
  }
  return uri
}

async function openPhoneSheet(file: Blob, name: string, title: string): Promise<'native'> {
  const uri = await writeToCache(file, name)
  const { Share } = await nativePlugins()
  await Share.share({ title, files: [uri] })
  return 'native'
}

const isClosedByRunner = (failure: unknown) => {
  const { name, message } = (failure ?? {}) as Partial<Error>
  return name === 'AbortError' || /cancel/i.test(message ?? '')
}

async function unlessClosed<T>(way: Promise<T>): Promise<T | null> {
  try {
    return await way
  } catch (failure) {
    if (isClosedByRunner(failure)) return null
    throw failure
  }
}

async function openBrowserSheet(file: Blob, name: string, title: string): Promise<ExportResult> {
  const files = [new File([file], name, { type: file.type })]
  if (!navigator.canShare?.({ files })) return download(file, name)
  try {
    // Apple's sheet sends the title as a text of its own, and some apps take only that.
    await navigator.share(isAppleBrowser() ? { files } : { files, title })
    return 'web-share'
  } catch (failure) {
    // Browsers refuse if the runner's press was too long ago.
    if ((failure as Error).name !== 'NotAllowedError') throw failure
  }
  if (!isIphoneWebApp()) return download(file, name)
  const question = { title: '文件准备好了', confirmText: '保存或分享' }
  return (await useConfirmDialog().confirm(question)) ? openBrowserSheet(file, name, title) : null
}

// ---- Sharing and saving ----

export async function shareFile(file: Blob, name: string, title: string): Promise<ExportResult> {
  if (isInMiniProgram()) return saveInMiniProgram(file, name)
  if (isMessengerOnPhone()) return explainInMessenger(file)
  return unlessClosed((isNativeApp() ? openPhoneSheet : openBrowserSheet)(file, name, title))
}

/** Some browsers have no share sheet. */
export const canShareLinks = () => isNativeApp() || Boolean(globalThis.navigator?.share)

/** Null if the runner closed the sheet. A `url` that isn't a web address is sent as text. */
export const shareLink = async ({ title, text, url }: { title: string; text?: string; url: string }) => {
  const link = /^https?:/.test(url)
    ? { title, text, url }
    : { title, text: [text, url].filter(Boolean).join('\n') }
  const share = isNativeApp() ? (await nativePlugins()).Share.share(link) : navigator.share(link)
  return unlessClosed(share.then(() => true))
}

const canDownload = () => !isNativeApp() && !isInMiniProgram() && !isMessengerOnPhone() && !isIphoneWebApp()

/** Saves to the device's files. Phones without downloads have an entry for saving in their share sheet. */
export const saveFile = async (file: Blob, name: string, title = name): Promise<ExportResult> =>
  canDownload() ? download(file, name) : shareFile(file, name, title)

const ALBUM = 'Strivon'

async function saveToAlbum(picture: Blob, name: string): Promise<'album'> {
  const { PhotoAlbum } = await nativePlugins()
  const path = await dataUrlOf(picture)
  if (!isAndroidApp()) {
    await PhotoAlbum.savePhoto({ path })
    return 'album'
  }
  const { path: albums } = await PhotoAlbum.getAlbumsPath()
  // Fails if the album exists already.
  await PhotoAlbum.createAlbum({ name: ALBUM }).catch(() => {})
  const fileName = safeFileName(name.replace(/\.[^.\\/]+$/, ''))
  await PhotoAlbum.savePhoto({ path, albumIdentifier: `${albums}/${ALBUM}`, fileName })
  return 'album'
}

/** Saves to the photo album if the native app can reach it, and otherwise exports a file. */
export async function savePicture(picture: Blob, name: string): Promise<ExportResult> {
  if (!isNativeApp()) return saveFile(picture, name)
  try {
    return await saveToAlbum(picture, name)
  } catch (failure) {
    console.warn('The photo album cannot be reached', failure)
    return shareFile(picture, name, '训练分享')
  }
}

/** Replaces characters that some file systems refuse. */
export const safeFileName = (text: string) => text.replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, '_')
