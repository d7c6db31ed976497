import type { RouteAnalysis } from '../../src/lib/api/routes.ts'

/** What the coach said once, and on what */
export interface Noted<Result> {
  at: Date
  /** How many runs there were then */
  basis: number
  result: Result
}

/** It ages with every run that comes after it. */
export const analysisOf = <Result>(
  noted: Noted<Result> | undefined,
  basis: number,
): RouteAnalysis<NonNullable<Result>> =>
  noted
    ? {
        status: noted.basis === basis ? 'FRESH' : 'STALE',
        createdAt: noted.at.toISOString(),
        result: noted.result as NonNullable<Result>,
      }
    : { status: 'NONE', createdAt: null, result: null }
