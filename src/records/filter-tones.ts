import type { RecordFilterKey } from '@/training/entries/record-filters'

/** The dot beside a filter, if it has one */
export const FILTER_TONES: Partial<Record<RecordFilterKey, string>> = {
  run: 'bg-info-foreground',
  quality: 'bg-destructive',
  planned: 'border-2 border-foreground',
  unplanned: 'bg-warning-foreground',
}
