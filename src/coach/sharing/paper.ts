import type { Rgb } from '@/capture/jpeg-pdf'
import type { CardTheme } from '@/sharing/card/theme'

const PAPER: Record<CardTheme, Rgb> = { light: [249, 246, 241], dark: [16, 14, 10] }

/** The background of the document and of its sheets' margins */
export const paperOf = (theme: CardTheme) => ({ rgb: PAPER[theme], color: `rgb(${PAPER[theme].join(', ')})` })
