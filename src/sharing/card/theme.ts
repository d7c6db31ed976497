import { ref, watch } from 'vue'
import { readStored, writeStored } from '@/lib/storage'

export type CardTheme = 'light' | 'dark'

const KEY = 'klvr.share.cardTheme'
const theme = ref<CardTheme>(readStored(KEY) === 'dark' ? 'dark' : 'light')
watch(theme, (chosen) => writeStored(KEY, chosen))

/** The background in a picture of the card */
export const SHARE_CARD_BACKGROUNDS: Record<CardTheme, string> = { light: '#ffffff', dark: '#111418' }

/** The same choice applies to activity cards and to exported answers of the coach. */
export const useShareCardTheme = () => ({ theme })
