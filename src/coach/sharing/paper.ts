import type { Rgb } from '@/capture/jpeg-pdf'
import type { CardTheme } from '@/sharing/card/theme'

const PAPER: Record<CardTheme, Rgb> = { light: [249, 246, 241], dark: [16, 14, 10] }

/** What lies under the document, and fills the margins of its sheets */
export const paperOf = (theme: CardTheme) => ({ rgb: PAPER[theme], color: `rgb(${PAPER[theme].join(', ')})` })
