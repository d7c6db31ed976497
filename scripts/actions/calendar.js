/** Opening the calendar, and moving it by one week or quickly by five */

const LOOK_MS = 300

async function turn(page, steps, name) {
  for (let step = 0; step < steps; step += 1) {
    // Pauses only between steps, so five steps contain four pauses, 1200 ms together, and a single
    // step has none.
    if (step) await page.waitForTimeout(LOOK_MS)
    // `getByRole` would take as long as the step itself.
    await page.evaluate((label) => document.querySelector(`[aria-label="${label}"]`).click(), name)
  }
}

const ofScreen = (screen, viewport, goals) => {
  const action = (name, from, go, goal, ready) => ({
    name: `The calendar, ${screen}: ${name}`,
    as: 'veteran',
    from,
    viewport,
    ready,
    go,
    goal,
  })
  // The goals for opening and for single steps differ by screen, while five quick weeks have the
  // same limit on both.
  return [
    action('opening', '#/home', (page) => page.evaluate(() => (location.hash = '#/calendar')), goals.opening),
    action('a week back', '#/calendar', (page) => turn(page, 1, '往前七天'), goals.step),
    action(
      'a week on',
      '#/calendar',
      (page) => turn(page, 1, '往后七天'),
      goals.step,
      async (page) => {
        // Goes back first, so that the measured step on leads to weeks that were already passed.
        // The two seconds keep the work of these three steps out of the measurement.
        await turn(page, 3, '往前七天')
        await page.waitForTimeout(2000)
      },
    ),
    action('five weeks back', '#/calendar', (page) => turn(page, 5, '往前七天'), { total: 500 }),
  ]
}

/**
 * An undefined viewport makes the bench use its own default, the phone's size.
 */
export const actions = [
  ...ofScreen('phone', undefined, { opening: { wait: 200, total: 150 }, step: { total: 100 } }),
  ...ofScreen(
    'wide',
    { width: 1280, height: 800 },
    { opening: { wait: 300, total: 250 }, step: { wait: 80, total: 80 } },
  ),
]
