/** The calendar: opening it, a step, and five as fast as somebody looks */

const LOOK_MS = 300

async function turn(page, steps, name) {
  // Looked up once and clicked inside the page, so the steps don't repeat the search or
  // Playwright's checks before a click.
  const button = await page.getByRole('button', { name }).elementHandle()
  for (let step = 0; step < steps; step += 1) {
    // Pauses only between steps: five steps have four pauses, 1200 ms together.
    if (step) await page.waitForTimeout(LOOK_MS)
    await button.evaluate((button) => button.click())
  }
}

/**
 * Without a `viewport`, as for the phone, the field stays undefined.
 */
const ofScreen = (screen, viewport) => {
  const way = (name, from, go, goal, ready) => ({
    name: `The calendar, ${screen}: ${name}`,
    as: 'veteran',
    from,
    viewport,
    ready,
    go,
    goal,
  })
  return [
    way('opening', '#/home', (page) => page.evaluate(() => (location.hash = '#/calendar')), { total: 100 }),
    way('a week back', '#/calendar', (page) => turn(page, 1, '往前七天'), { total: 100 }),
    way(
      'a week on',
      '#/calendar',
      (page) => turn(page, 1, '往后七天'),
      { total: 100 },
      async (page) => {
        // Starts the step forward from three weeks back, and gives those turns two seconds to
        // settle first.
        await turn(page, 3, '往前七天')
        await page.waitForTimeout(2000)
      },
    ),
    way('five weeks back', '#/calendar', (page) => turn(page, 5, '往前七天'), { total: 500 }),
  ]
}

export const ways = [...ofScreen('phone'), ...ofScreen('wide', { width: 1280, height: 800 })]
