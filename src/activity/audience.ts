import type { TrainResult } from '@/lib/api/records'

/** An activity's visibility as text; it also applies to the notes on it. */
export const audienceText = ({ visibility }: Pick<TrainResult, 'visibility'>) =>
  visibility === 'PRIVATE' ? '仅自己可见' : '团队可见'
