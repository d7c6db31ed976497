// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { markSignedIn } from '@/lib/session'
import { builtinStickerUrl, parseStickerPacks } from '../stickers/stickers'
import { chatBackgroundFor, chatBackgroundStyle, saveChatBackground } from './background'

beforeEach(() => {
  localStorage.clear()
  markSignedIn(1)
})

test('a conversation shows its own background or else the one for all, and only to the runner who chose it', () => {
  saveChatBackground('*', { type: 'preset', id: 'mint' })
  saveChatBackground('dm:3', { type: 'preset', id: 'grid' })
  expect([chatBackgroundFor('dm:3'), chatBackgroundFor('team:5')]).toMatchObject([
    { id: 'grid' },
    { id: 'mint' },
  ])
  // The storage key contains the runner's id, so runner 2 looks under `2:dm:3` and then `2:*`, and
  // finds nothing under either.
  markSignedIn(2)
  expect(chatBackgroundFor('dm:3')).toBeNull()
  markSignedIn(1)
  expect(chatBackgroundFor('dm:3')).toMatchObject({ id: 'grid' })
})

test('a background stored by an earlier version goes to the runner who is signed in, and an unsafe one is ignored', () => {
  // This key has no runner's id. The first read moves the value to runner 1's key and deletes this
  // one, so nothing is left for runner 2 below.
  localStorage.setItem('klvr.chatBackground.v1.dm:4', '{"type":"preset","id":"mist"}')
  expect(chatBackgroundFor('dm:4')).toMatchObject({ id: 'mist' })
  markSignedIn(2)
  expect(chatBackgroundFor('dm:4')).toBeNull()

  // The quote and bracket would end the `url("…")` in the style. `isBackground` accepts only
  // base64 characters after the prefix, so the value is read as null.
  const evil = { type: 'photo', dataUrl: 'data:image/jpeg;base64,x"), url(//evil' }
  // Runner 2 is signed in by now, so the value goes under the key that will be read for him.
  localStorage.setItem('klvr.chatBackground.v1.2:dm:5', JSON.stringify(evil))
  expect(chatBackgroundStyle(chatBackgroundFor('dm:5'))).toBeUndefined()
})

test('a sticker’s path can’t lead out of the sticker folder', () => {
  const stickers = ['ok.png', 'a b.png', '../x.png', 'b..png', 'c.bmp', 7]
  // Only `ok.png` is kept and also becomes the cover, as `no.png` isn't among the stickers. The
  // blank name gives way to the id, and the pack `Run` is dropped.
  expect(
    parseStickerPacks({
      packs: [
        { id: 'run', name: ' ', cover: 'no.png', stickers },
        { id: 'Run', stickers },
      ],
    }),
  ).toEqual([{ id: 'run', name: 'run', cover: 'ok.png', stickers: ['ok.png'] }])
  // A path that is refused gives an empty string rather than an error.
  expect(['run/ok.png', '../api/x.png', 'run/../../x.png', '//evil/x.png'].map(builtinStickerUrl)).toEqual([
    '/stickers/run/ok.png',
    '',
    '',
    '',
  ])
})
