import type { RouteAnalysis } from '../../src/lib/api/routes.ts'

/** An analysis by the coach, with what it is based on */
export interface StoredAnalysis<Result> {
  at: Date
  /** Such as the number of runs at that time */
  basis: number
  result: Result
}

/** An analysis is stale once its basis has changed, for instance by another run. */
export const analysisOf = <Result>(
  noted: StoredAnalysis<Result> | undefined,
  basis: number,
): RouteAnalysis<NonNullable<Result>> =>
  noted
    ? {
        status: noted.basis === basis ? 'FRESH' : 'STALE',
        createdAt: noted.at.toISOString(),
        result: noted.result as NonNullable<Result>,
      }
    : { status: 'NONE', createdAt: null, result: null }
