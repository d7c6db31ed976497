import type { InjectionKey, Ref } from 'vue'
import { isRecord } from '@/lib/checks'
import { useStored } from '@/lib/storage'

/** How the runner wants books to look on this device */
export interface ReaderSettings {
  /** An index in `READER_FONT_SCALES` */
  fontStep: number
  theme: 'paper' | 'sepia' | 'night'
  /**
   * Set once the reader has chosen a background. Until then `paper`, the default, means that the book follows the app's
   * theme.
   */
  isGroundChosen?: true
  fontFamily?: 'serif' | 'sans'
  lineHeight?: 'compact' | 'normal' | 'relaxed'
}

/** In rem */
export const READER_FONT_SCALES = [1, 1.0625, 1.125, 1.25, 1.375, 1.5] as const
const LINE_HEIGHTS = { compact: 1.68, normal: 1.9, relaxed: 2.12 }

export const DEFAULT_READER_SETTINGS: ReaderSettings = { fontStep: 2, theme: 'paper' }

export const readerFontFamily = ({ fontFamily }: ReaderSettings) => (fontFamily === 'sans' ? 'sans' : 'serif')
export const readerLineHeight = ({ lineHeight }: ReaderSettings) =>
  lineHeight === 'compact' || lineHeight === 'relaxed' ? lineHeight : 'normal'

export function parseReaderSettings(stored: unknown): ReaderSettings {
  if (!isRecord(stored)) return { ...DEFAULT_READER_SETTINGS }
  const { fontStep, theme, isGroundChosen, fontFamily, lineHeight } = stored
  const step = fontStep === undefined || fontStep === null ? NaN : Number(fontStep)
  return {
    fontStep: step in READER_FONT_SCALES ? step : DEFAULT_READER_SETTINGS.fontStep,
    theme: theme === 'sepia' || theme === 'night' ? theme : 'paper',
    ...(isGroundChosen === true && { isGroundChosen }),
    ...(fontFamily === 'sans' && { fontFamily }),
    ...((lineHeight === 'compact' || lineHeight === 'relaxed') && { lineHeight }),
  }
}

export const useReaderSettings = () => useStored('klvr.shelfReader.settings', parseReaderSettings)

/** CSS classes with the colours of each background, whichever theme the app has */
export const PAPER_CLASSES = {
  paper: 'paper text-foreground',
  sepia: 'paper paper-sepia text-foreground',
  night: 'dark text-foreground',
} as const
export const paperClassesOf = ({ theme, isGroundChosen }: ReaderSettings) =>
  theme === 'paper' && !isGroundChosen ? '' : PAPER_CLASSES[theme]

/** The classes from `paperClassesOf`, for dialogs over the book */
export const CURRENT_PAPER_CLASSES: InjectionKey<Readonly<Ref<string>>> = Symbol('paper')

/**
 * Variables for the CSS class `reading`. `--reading-zoom` enlarges the text on wide screens, which are further from the
 * eyes.
 */
export const pageStyle = (settings: ReaderSettings) => ({
  '--reading-size': `calc(${READER_FONT_SCALES[settings.fontStep]}rem * var(--reading-zoom, 1))`,
  '--reading-line': LINE_HEIGHTS[readerLineHeight(settings)],
})
