/*
 * Checks how the load ratio is worded, both when it is known and when a reason stands in for it.
 */
import { expect, test } from 'vitest'
import { loadStats } from './figures'

// 1.05 is 5% above the baseline and still counts as even; 1.06 is the first step beyond. An
// unlisted reason gets the general text.
test.each([
  [{ loadRatio: 1.05 }, 0, '1.05', '持平', '与基线持平'],
  [{ loadRatio: 1.06 }, 0, '1.06', '偏高', '比基线高 6%'],
  [{ loadRatio: 0.9 }, 0, '0.90', '偏低', '比基线低 10%'],
  [{ ratioUnavailableReason: 'warming_up' }, 12, '—', '', '基线还需 12 天记录'],
  [{ ratioUnavailableReason: 'warming_up' }, 0, '—', '', '基线建立中'],
  [{ ratioUnavailableReason: 'baseline_too_low' }, 0, '—', '', '基线负荷过低，暂无比值'],
  [{ ratioUnavailableReason: 'something_new' }, 0, '—', '', '暂不可用'],
])(
  'for a day with %o, and %i more days of records needed, the load ratio is shown as %s %s, %s',
  (day, daysRemaining, value, badge, hint) => {
    // The ratio is the third figure.
    expect(loadStats({ date: '2026-12-23', ...day }, daysRemaining)[2]).toMatchObject({ value, badge, hint })
  },
)
