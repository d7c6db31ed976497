import type { OverlaidRun } from '@/lib/api/routes'

/** Colours the recordings of a group run: by training group or, if nobody is in one, by recording. */

const COLORS = ['#e8590c', '#1971c2', '#2f9e44', '#7048e8', '#c2255c', '#0c8599', '#f59f00']
const UNGROUPED = '#868e96'

const colorAt = (index: number) => COLORS[index % COLORS.length]!

export interface DrawnRun extends OverlaidRun {
  color: string
}

const textOrder = new Intl.Collator('zh-CN').compare

export function colorOverlaidRuns(runs: readonly OverlaidRun[]) {
  const ids = [...new Set(runs.flatMap(({ groupId }) => groupId ?? []))]
  const colorOf = ({ groupId }: OverlaidRun, index: number) => {
    if (groupId) return colorAt(ids.indexOf(groupId))
    return ids.length ? UNGROUPED : colorAt(index)
  }
  const drawn = runs.map((run, index): DrawnRun => ({ ...run, color: colorOf(run, index) }))
  const groups = ids.map((id, index) => ({
    name: runs.find(({ groupId }) => groupId === id)?.groupName || '分组',
    color: colorAt(index),
  }))
  return {
    drawn,
    /** Empty if the colours don't stand for groups */
    legend:
      ids.length && drawn.some(({ groupId }) => !groupId)
        ? [...groups, { name: '未分组', color: UNGROUPED }]
        : groups,
    /** By group, those without one last */
    rows: [...drawn].sort(
      (one, other) =>
        Number(!one.groupName) - Number(!other.groupName) ||
        textOrder(one.groupName ?? '', other.groupName ?? '') ||
        textOrder(one.name, other.name),
    ),
  }
}

const MARKED_SECONDS = 15

/** For each kilometre, whether it was much slower or faster than the run's median */
export function markUnusualKilometres(paces: readonly (number | null)[]): ('slower' | 'faster' | null)[] {
  const known = paces.filter((pace) => pace !== null).sort((one, other) => one - other)
  const median = known[known.length >> 1] ?? 0
  return paces.map((pace) => {
    if (pace === null || Math.abs(pace - median) < MARKED_SECONDS) return null
    return pace > median ? 'slower' : 'faster'
  })
}
