import { trimmedText } from '@/lib/checks'

/** Repeats on a hill are run by feel, because paces for the flat don't apply. The city 新加坡 isn't a hill. */
export const mentionsHill = (text: string | null | undefined): boolean =>
  trimmedText(text).replaceAll('新加坡', '').includes('坡')
