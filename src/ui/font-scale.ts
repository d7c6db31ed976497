/*
 * Holds the chosen font size in one ref that all callers share, and copies each change at once to
 * the root element and to storage.
 */
import { ref, watch } from 'vue'
import { readStored, writeStored } from '@/lib/storage'

/** The font sizes to choose from. Most sizes of the interface are in rem and follow the choice. */
export const FONT_SCALES = ['standard', 'large', 'larger'] as const
export type FontScale = (typeof FONT_SCALES)[number]
export const FONT_SCALE_PX: Record<FontScale, number> = { standard: 15, large: 17, larger: 19 }
export const FONT_SCALE_LABELS: Record<FontScale, string> = { standard: '标准', large: '大', larger: '特大' }

const storageKey = 'klvr.display.fontScale'
const stored = readStored(storageKey)
/**
 * A missing or unknown stored value becomes 'standard', so 15px.
 */
const fontScale = ref<FontScale>(FONT_SCALES.find((scale) => scale === stored) ?? 'standard')

/**
 * The watcher below isn't immediate: until the choice changes, the stored size reaches the page
 * only through this call.
 */
export function applyStoredFontScale() {
  const root = document.documentElement
  root.style.fontSize = `${FONT_SCALE_PX[fontScale.value]}px`
  root.dataset.fontScale = fontScale.value
}

watch(
  fontScale,
  (scale) => {
    applyStoredFontScale()
    writeStored(storageKey, scale)
  },
  { flush: 'sync' },
)

export const useFontScale = () => ({ fontScale })
