import type { TrainResult } from '@/lib/api/records'
import { normalizeSportType } from '../workout/sport'

/** Watches count the steps of one leg only, but whole turns of the pedals. */
export const cadenceUnitOf = ({ activityType }: Pick<TrainResult, 'activityType'>) =>
  normalizeSportType(activityType) === 'RIDE'
    ? ({ label: '踏频', unit: 'rpm', multiplier: 1 } as const)
    : ({ label: '步频', unit: 'spm', multiplier: 2 } as const)
