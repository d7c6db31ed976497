import { computed, shallowRef, triggerRef, type CSSProperties } from 'vue'
import { isRecord } from '@/lib/checks'
import { shrinkPicture } from '@/lib/image-compression'
import { onAccountChange, runnerId } from '@/lib/session'
import { readStored, readStoredJson, writeStored } from '@/lib/storage'

/**
 * The background of a conversation. It is stored on this device, and nobody else sees it. The parameter `chat` is
 * `team:501` or `dm:1031` for one conversation, and `*` for all that have no background of their own.
 */
export type ChatBackground = { type: 'preset'; id: string } | { type: 'photo'; dataUrl: string }

const mix = (color: string, percent: number) => `color-mix(in oklab, ${color} ${percent}%, var(--card))`
const HAIRLINE = mix('oklch(0.5 0 0)', 9)

export const CHAT_BACKGROUND_PRESETS = [
  { id: 'paper', label: '暖纸', background: mix('oklch(0.86 0.04 80)', 35) },
  { id: 'mint', label: '薄荷', background: mix('oklch(0.85 0.06 165)', 38) },
  { id: 'mist', label: '雾蓝', background: mix('oklch(0.84 0.05 240)', 38) },
  { id: 'blush', label: '晚霞', background: mix('oklch(0.86 0.05 30)', 35) },
  {
    id: 'track',
    label: '跑道',
    background: `repeating-linear-gradient(90deg, transparent 0 46px, ${mix('oklch(0.6 0.12 35)', 14)} 46px 48px), ${mix('oklch(0.8 0.07 40)', 30)}`,
  },
  {
    id: 'grid',
    label: '方格',
    background: `linear-gradient(${HAIRLINE} 1px, transparent 1px) 0 0 / 22px 22px, linear-gradient(90deg, ${HAIRLINE} 1px, transparent 1px) 0 0 / 22px 22px, var(--card)`,
  },
] as const

const PREFIX = 'klvr.chatBackground.v1.'
const keyOf = (chat: string) => `${PREFIX}${runnerId.value}:${chat}` as const

/** Backgrounds from earlier versions belong to no account. The signed-in runner gets them if they have no new ones. */
function takeOver(chat: string) {
  const formerKey = `${PREFIX}${chat}` as const
  const earlier = readStored(formerKey)
  if (earlier === null || runnerId.value === null) return
  if (readStored(keyOf(chat)) === null) writeStored(keyOf(chat), earlier)
  writeStored(formerKey, null)
}

function isBackground(value: unknown): value is ChatBackground {
  if (!isRecord(value)) return false
  if (value.type === 'preset') return typeof value.id === 'string'
  return (
    value.type === 'photo' &&
    typeof value.dataUrl === 'string' &&
    /^data:image\/jpeg;base64,[\w+/=]+$/.test(value.dataUrl)
  )
}

/** Backgrounds stay parsed here, because photos are long strings. */
const cached = shallowRef(new Map<string, ChatBackground | null>())
onAccountChange(() => {
  cached.value = new Map()
})

export function readChatBackground(chat: string): ChatBackground | null {
  const key = keyOf(chat)
  const known = cached.value.get(key)
  if (known !== undefined) return known
  takeOver(chat)
  const stored = readStoredJson(key)
  const background = isBackground(stored) ? stored : null
  cached.value.set(key, background)
  return background
}

/** False if the device can't store it, usually for lack of space */
export function saveChatBackground(chat: string, background: ChatBackground | null): boolean {
  const isSaved = writeStored(keyOf(chat), background && JSON.stringify(background))
  if (isSaved) {
    cached.value.set(keyOf(chat), background)
    triggerRef(cached)
  }
  return isSaved
}

export const chatBackgroundFor = (chat: string) => readChatBackground(chat) ?? readChatBackground('*')

export function chatBackgroundStyle(background: ChatBackground | null): CSSProperties | undefined {
  if (background?.type === 'photo') {
    const veil = 'color-mix(in oklab, var(--card) 22%, transparent)'
    return {
      background: `linear-gradient(${veil}, ${veil}), url("${background.dataUrl}") center / cover no-repeat`,
    }
  }
  const preset = CHAT_BACKGROUND_PRESETS.find(({ id }) => id === background?.id)
  return preset && { background: preset.background }
}

export const useChatBackgroundStyle = (chat: () => string) =>
  computed(() => chatBackgroundStyle(chatBackgroundFor(chat())))

/** Shrinks the photo, because there is little space to store it. Throws if the file can't be read as a picture. */
export async function compressChatBackground(file: File): Promise<string> {
  const photo = await shrinkPicture(file, { longestSide: 1280, qualities: [0.78] })
  if (!photo) throw new Error('no-picture')
  const { dataUrlOf } = await import('@/capture/hand-over')
  return dataUrlOf(photo)
}
