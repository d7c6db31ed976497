/** The columns that all rows, the ruler and the column headings share */
export const ROW_COLUMNS_CLASS =
  'grid grid-cols-[2.75rem_minmax(0,1fr)_auto] gap-x-2 lg:grid-cols-[4rem_2.25rem_minmax(10rem,1fr)_minmax(0,2.3fr)_4rem_4.5rem_3.25rem_2.25rem_2.25rem] lg:items-center lg:gap-x-3'

/** On wide screens a week's name and total stand beside its rows. */
export const WEEK_COLUMNS_CLASS = 'xl:grid xl:grid-cols-[8.5rem_minmax(0,1fr)] xl:gap-x-4'

/** The ruler runs from 0 to a marathon. */
const RULER_KM = 42.195

/** A distance's length on the ruler, in per cent; anything beyond a marathon fills it. */
export const rulerPercent = (km: number | null): number => Math.min(100, ((km ?? 0) / RULER_KM) * 100)
