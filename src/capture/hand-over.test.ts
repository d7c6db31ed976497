// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast as notices } from 'vue-sonner'
import '../../service/fake-host.ts'
import { useConfirmDialog } from '@/lib/confirm'
import { markSignedOut } from '@/lib/session'
import { markToastHostReady } from '@/lib/toast'
import { saveFile, savePicture, shareFile } from './hand-over'
import { picturePanel } from './open'

// Hoisted code runs before the imports are evaluated, so the entry is already stored when the fake
// host and the code under test load.
vi.hoisted(() => sessionStorage.setItem('fake-host.kind', 'android'))

/**
 * Returns the options of each recorded call with that name, in call order.
 */
const asked = (what: string) =>
  fakeHost.calls.filter((call) => call.what === what).map(({ options }) => options as Record<string, string>)
// The array is emptied in place, and the two answers that tests replace with failures succeed
// again.
beforeEach(() => {
  fakeHost.calls.length = 0
  fakeHost.answers.Share!.share = () => ({})
  fakeHost.answers.PhotoAlbum!.savePhoto = () => ({})
})
afterEach(() => vi.unstubAllGlobals())

test('a large file is written in pieces and then shared, after earlier exports were deleted', async () => {
  // With pieces of 786,432 bytes, 2,000,000 bytes make one write and two appends. The values
  // repeat every 251 bytes, which doesn't divide the piece size, so the pieces start with 0, 49
  // and 98 and a swapped or repeated piece would be noticed.
  const file = new Blob([new Uint8Array(2_000_000).map((_, index) => index % 251)])
  expect(await saveFile(file, '训练.zip')).toBe('native')

  expect(fakeHost.calls.map(({ what }) => what)).toEqual([
    'rmdir',
    'writeFile',
    'appendFile',
    'appendFile',
    'share',
  ])
  // Joined base64 decodes as one text only if no piece but the last ends in padding.
  const written = [...asked('writeFile'), ...asked('appendFile')].map(({ data }) => data).join('')
  const bytes = new Uint8Array(await file.arrayBuffer())
  expect(Buffer.from(written, 'base64').equals(bytes)).toBe(true)
  expect(asked('share')).toEqual([{ title: '训练.zip', files: ['file:///cache/exports/训练.zip'] }])
})

test('closing the share sheet isn’t a failure, but having no app that takes the file is', async () => {
  const refuse = (message: string) => {
    fakeHost.answers.Share!.share = () => Promise.reject(new Error(message))
  }
  // This is a plain error without the name `AbortError`, so only its message tells that the runner
  // closed the sheet.
  refuse('Share canceled')
  expect(await shareFile(new Blob(['x']), 'a.pdf', '课表')).toBeNull()
  refuse('no app can take it')
  await expect(shareFile(new Blob(['x']), 'a.pdf', '课表')).rejects.toThrow('no app')
})

test('a picture is saved in the app’s album, or goes to the share sheet if the album can’t be reached', async () => {
  const picture = new Blob(['x'], { type: 'image/png' })
  expect(await savePicture(picture, '周课表 5/6.v2.png')).toBe('album')
  // Only the last extension is removed, so `.v2` stays, and the slash becomes an underscore.
  // `eA==` is the base64 of `x`.
  expect(asked('savePhoto')).toEqual([
    { path: 'data:image/png;base64,eA==', albumIdentifier: '/albums/Strivon', fileName: '周课表 5_6.v2' },
  ])
  // The album's failure is caught, and the same picture then goes through `shareFile`, whose share
  // sheet still succeeds.
  fakeHost.answers.PhotoAlbum!.savePhoto = () => Promise.reject(new Error('denied'))
  expect(await savePicture(picture, 'a.png')).toBe('native')
})

// ---- Browsers ----

const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X)'
/**
 * It isn't an image, so the messenger's browser answers it with a notice instead of the picture
 * panel.
 */
const CALENDAR = new Blob(['BEGIN:VCALENDAR'], { type: 'text/calendar' })

/** Returns what the page does with files there. */
function openInBrowser(browser: { userAgent: string; standalone?: boolean }) {
  const share = vi.fn<(data: ShareData) => Promise<void>>(async () => {})
  // Downloads are seen as clicks on a link. The spy sits on the prototype, and unstubbing globals
  // doesn't remove it, so calls from an earlier browser are cleared here.
  const download = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReset()
  vi.stubGlobal('androidBridge', undefined)
  // This replaces the whole navigator: only the given fields, `canShare` and `share` exist. As
  // `canShare` agrees to everything, sharing doesn't fall back to a download at that check.
  vi.stubGlobal('navigator', { ...browser, canShare: () => true, share })
  if (browser.userAgent.includes('iPhone')) vi.stubGlobal('GestureEvent', Event)
  return { share, download }
}

test('browsers download what is saved, and share files with their title, which iPhones would send in their place', async () => {
  const android = openInBrowser({ userAgent: 'Mozilla/5.0 (Linux; Android 14; K) Chrome/131.0.0.0 Mobile' })
  expect(await saveFile(CALENDAR, '课表.ics')).toBe('download')
  expect(android.download).toHaveBeenCalledOnce()
  expect(await shareFile(CALENDAR, '课表.ics', '我的课表')).toBe('web-share')
  expect(android.share.mock.lastCall![0]).toMatchObject({ files: [{ name: '课表.ics' }], title: '我的课表' })

  const iphone = openInBrowser({ userAgent: IPHONE })
  expect(await saveFile(CALENDAR, '课表.ics')).toBe('download')
  await shareFile(CALENDAR, '课表.ics', '我的课表')
  // Comparing the keys also rules out a title that is present but undefined.
  expect(Object.keys(iphone.share.mock.lastCall![0])).toEqual(['files'])
})

test('on phones, the messenger’s own browser shows pictures for a long press, and says where other files can be saved', async () => {
  markToastHostReady()
  const { share, download } = openInBrowser({ userAgent: `${IPHONE} MicroMessenger/8.0.49` })
  expect(await savePicture(new Blob(['x'], { type: 'image/png' }), '海报.png')).toBe('refused')
  // The panel gets the picture as a data URL, made from the blob's own bytes.
  expect(picturePanel.request.value).toEqual({ address: 'data:image/png;base64,eA==' })
  expect(await shareFile(CALENDAR, '课表.ics', '我的课表')).toBe('refused')
  await expect.poll(() => notices.getHistory().at(-1)).toMatchObject({ title: /用浏览器打开$/ })
  expect(share).not.toHaveBeenCalled()
  expect(download).not.toHaveBeenCalled()

  // The same messenger on a computer counts as an ordinary browser because its user agent contains
  // `Macintosh`, so the file is downloaded.
  openInBrowser({ userAgent: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) MicroMessenger/6.8.0' })
  expect(await saveFile(CALENDAR, '课表.ics')).toBe('download')
})

test('on an iPhone’s home screen, a file that took long waits for another press, but not for the next runner', async () => {
  const { share, download } = openInBrowser({ userAgent: IPHONE, standalone: true })
  const { confirmState, handleConfirm } = useConfirmDialog()
  const saveLate = () => {
    // Only the next call fails. `NotAllowedError` is the one failure that leads to the question
    // instead of being thrown on.
    share.mockRejectedValueOnce(new DOMException('The press was too long ago', 'NotAllowedError'))
    return saveFile(CALENDAR, '我的数据.zip')
  }
  const saved = saveLate()
  // The save is still pending here: it waits for the answer to the question, so awaiting it before
  // `handleConfirm` would never end.
  await expect.poll(() => confirmState.open).toBe(true)
  handleConfirm()
  expect(await saved).toBe('web-share')
  expect(share).toHaveBeenCalledTimes(2)

  const abandoned = saveLate()
  await expect.poll(() => confirmState.open).toBe(true)
  // Signing out has to settle the open question as declined, or the abandoned save would stay
  // pending and could offer one runner's file to the next.
  markSignedOut()
  expect(await abandoned).toBeNull()
  expect(confirmState.open).toBe(false)
  // Two calls came from the first save and one from the abandoned save, which never tried again.
  expect(share).toHaveBeenCalledTimes(3)
  expect(download).not.toHaveBeenCalled()
})
