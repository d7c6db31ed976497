import { formatPaceText } from '@/training/workout/sport'

/** 3'50"–3'55": under the heading of a pace its unit goes without saying. */
export const paceMarks = (paceRange: string | null | undefined): string =>
  formatPaceText(paceRange)
    .replace(/(\d+):(\d\d)/g, `$1'$2"`)
    .replace('/公里', '')
