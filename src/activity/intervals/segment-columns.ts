/**
 * Used in the head and in every row, because older browsers have no `subgrid`. On narrow screens a row has only the
 * main figures; on very narrow ones the role is below them.
 */
export const GRID_CLASSES =
  'grid grid-cols-[1.25rem_minmax(0,1fr)_3.25rem_3.25rem_2.25rem] gap-x-2 @min-[21rem]:grid-cols-[1.25rem_minmax(0,1fr)_4.5rem_3.5rem_2.75rem_2.25rem] @min-[34rem]:grid-cols-[1.25rem_minmax(0,1fr)_5rem_3.5rem_3.25rem_2.25rem_2.25rem] @min-[34rem]:gap-x-3'

export const CELL_CLASSES = {
  role: 'col-start-2 col-end-5 row-start-2 @min-[21rem]:col-end-3 @min-[21rem]:row-start-1',
  distance: 'whitespace-nowrap col-start-2 row-start-1 @min-[21rem]:col-start-3 @min-[21rem]:text-right',
  duration: 'col-start-3 row-start-1 text-right @min-[21rem]:col-start-4',
  pace: 'col-start-4 row-start-1 text-right @min-[21rem]:col-start-5',
  heartRate: 'col-start-5 row-start-1 text-right @min-[21rem]:col-start-6',
  cadence: 'text-right @min-[34rem]:col-start-7 @min-[34rem]:row-start-1',
}

/** For cells that narrow screens leave out, or show only in the pressed row */
export const WIDE_ONLY_CLASSES = 'hidden @min-[34rem]:block'
