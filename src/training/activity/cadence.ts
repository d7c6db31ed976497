import type { TrainResult } from '@/lib/api/records'
import { normalizeSportType } from '../workout/sport'

/** Watches count one leg of runners, and whole turns of the pedals. */
export const cadenceOf = ({ activityType }: Pick<TrainResult, 'activityType'>) =>
  normalizeSportType(activityType) === 'RIDE'
    ? ({ label: '踏频', unit: 'rpm', multiplier: 1 } as const)
    : ({ label: '步频', unit: 'spm', multiplier: 2 } as const)
