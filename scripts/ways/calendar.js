/** Turning the pages of the calendar */

const STEPS = 5
/** As fast as somebody looks */
const LOOK_MS = 300

async function turn(page) {
  const back = await page.getByRole('button', { name: '往前七天' }).elementHandle()
  for (let step = 0; step < STEPS; step += 1) {
    await back.evaluate((button) => button.click())
    await page.waitForTimeout(LOOK_MS)
  }
}

const turning = (screen, viewport) => ({
  name: `Turning ${STEPS} weeks in the calendar, ${screen}`,
  as: 'veteran',
  from: '#/calendar',
  viewport,
  go: turn,
})

export const ways = [turning('phone'), turning('wide', { width: 1280, height: 800 })]
