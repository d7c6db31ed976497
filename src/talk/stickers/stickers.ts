import { objectAccessUrl } from '@/lib/api/objects'
import type { ChatSticker } from '@/lib/api/talk'
import { isRecord, listOrEmpty, recordsIn, trimmedText } from '@/lib/checks'

/** A pack of stickers that comes with the app */
export interface StickerPack {
  id: string
  name: string
  cover: string
  /** File names */
  stickers: readonly string[]
}

const PACK_ID = /^[a-z\d_-]{1,40}$/
const PATH = /^[a-z\d_-]{1,40}\/(?!.*\.\.|.{81})[\w.-]*\.(png|gif|webp|jpe?g)$/

const FOLDER = `${import.meta.env.BASE_URL.replace(/\/+$/, '')}/stickers`

/** Empty unless the path looks like a sticker's: it may come from other people */
export const builtinStickerUrl = (path: string | null | undefined): string =>
  path && PATH.test(path) ? `${FOLDER}/${path}` : ''

export const stickerImageUrl = (sticker: ChatSticker | null | undefined): string =>
  sticker?.builtin ? builtinStickerUrl(sticker.builtin) : objectAccessUrl(sticker?.object)

export const parseStickerPacks = (manifest: unknown): StickerPack[] =>
  recordsIn(isRecord(manifest) ? manifest.packs : null).flatMap((pack) => {
    const id = typeof pack.id === 'string' && PACK_ID.test(pack.id) ? pack.id : null
    if (id === null) return []
    const stickers = listOrEmpty(pack.stickers).filter(
      (name): name is string => typeof name === 'string' && PATH.test(`${id}/${name}`),
    )
    if (!stickers.length) return []
    const cover = stickers.find((name) => name === pack.cover) ?? stickers[0]!
    return [{ id, name: trimmedText(pack.name) || id, cover, stickers }]
  })

let packs: Promise<StickerPack[]> | undefined
/** Loads the list only once; after a failure, the next call tries again. */
export function loadStickerPacks(): Promise<StickerPack[]> {
  packs ??= fetch(`${FOLDER}/manifest.json`, { cache: 'no-cache' })
    .then(async (answer) => {
      if (!answer.ok) throw new Error(answer.statusText)
      return parseStickerPacks(await answer.json())
    })
    .catch(() => {
      packs = undefined
      return []
    })
  return packs
}
