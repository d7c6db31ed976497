import type { TrainResult } from '@/lib/api/records'

/** Says who can see an activity and the notes on it */
export const audienceText = ({ visibility }: Pick<TrainResult, 'visibility'>) =>
  visibility === 'PRIVATE' ? '仅自己可见' : '团队可见'
