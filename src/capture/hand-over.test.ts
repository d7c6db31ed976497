// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import '../../service/fake-host.ts'
import { saveFile, savePicture, shareFile } from './hand-over'

vi.hoisted(() => sessionStorage.setItem('fake-host.kind', 'android'))

const asked = (what: string) =>
  fakeHost.calls.filter((call) => call.what === what).map(({ options }) => options as Record<string, string>)
beforeEach(() => {
  fakeHost.calls.length = 0
  fakeHost.answers.Share!.share = () => ({})
  fakeHost.answers.PhotoAlbum!.savePhoto = () => ({})
})

test('a large file is written in pieces and then shared, after earlier exports were deleted', async () => {
  const file = new Blob([new Uint8Array(2_000_000).map((_, index) => index % 251)])
  expect(await saveFile(file, '训练.zip')).toBe('native')

  expect(fakeHost.calls.map(({ what }) => what)).toEqual([
    'rmdir',
    'writeFile',
    'appendFile',
    'appendFile',
    'share',
  ])
  const written = [...asked('writeFile'), ...asked('appendFile')].map(({ data }) => data).join('')
  const bytes = new Uint8Array(await file.arrayBuffer())
  expect(Buffer.from(written, 'base64').equals(bytes)).toBe(true)
  expect(asked('share')).toEqual([{ title: '训练.zip', files: ['file:///cache/exports/训练.zip'] }])
})

test('closing the share sheet isn’t a failure, but having no app that takes the file is', async () => {
  const refuse = (message: string) => {
    fakeHost.answers.Share!.share = () => Promise.reject(new Error(message))
  }
  refuse('Share canceled')
  expect(await shareFile(new Blob(['x']), 'a.pdf', '课表')).toBeNull()
  refuse('no app can take it')
  await expect(shareFile(new Blob(['x']), 'a.pdf', '课表')).rejects.toThrow('no app')
})

test('a picture is saved in the app’s album, or goes to the share sheet if the album can’t be reached', async () => {
  const picture = new Blob(['x'], { type: 'image/png' })
  expect(await savePicture(picture, '周课表 5/6.v2.png')).toBe('album')
  expect(asked('savePhoto')).toEqual([
    { path: 'data:image/png;base64,eA==', albumIdentifier: '/albums/Strivon', fileName: '周课表 5_6.v2' },
  ])
  fakeHost.answers.PhotoAlbum!.savePhoto = () => Promise.reject(new Error('denied'))
  expect(await savePicture(picture, 'a.png')).toBe('native')
})
