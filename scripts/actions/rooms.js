/** Opening the other parts of the app, and a few actions in them */

const goTo = (hash) => (page) => page.evaluate((address) => (location.hash = address), hash)
/**
 * Takes the page in a second call, so that `press(...)` can itself serve as an action's `go` or
 * `ready`. Without `hasText`, the selector alone decides.
 */
const press = (selector, hasText) => (page) => page.locator(selector, { hasText }).first().click()

const openSettings = press('[aria-label="个人设置"]')
/**
 * Stops when the button for the largest letters is visible, which is the one the measured action
 * presses.
 */
async function openDisplay(page) {
  await openSettings(page)
  await press('[role=dialog] button', '显示')(page)
  await page.locator('[role=dialog] button', { hasText: '特大' }).waitFor()
}

/**
 * Opens the search and waits for its field, so that `search` measures one typed letter and not the
 * opening.
 */
async function openGallery(page) {
  await press('button', '排一节')(page)
  await page.locator('input[aria-label="搜索动作"]').waitFor()
}
const search = (page) => page.locator('input[aria-label="搜索动作"]').pressSequentially('深')

/**
 * Visits the plan once and goes home by the hash, without reloading. What the page has loaded by
 * then is still there when the plan is opened again, hence a goal of 50 ms instead of 200.
 */
async function openAndLeave(page) {
  await goTo('#/plan')(page)
  await page.waitForLoadState('networkidle')
  await goTo('#/home')(page)
  await page.waitForLoadState('networkidle')
}

/**
 * Limits shared by most openings; some add a `total` after spreading them.
 */
const OPENING = { wait: 300, longest: 50, requests: 40 }
/**
 * An action without a goal, such as the plan's other tab, is still measured, but its figures are
 * printed without limits.
 */
const action = (name, from, go, goal, ready) => ({ name, as: 'runner', from, go, goal, ready })
export const actions = [
  action('The plan', '#/home', goTo('#/plan'), { ...OPENING, total: 200 }),
  action('The plan: again', '#/home', goTo('#/plan'), { total: 50 }, openAndLeave),
  action('The plan: another tab', '#/plan', press('[role=tab]', '周期与负荷')),
  action('Strength', '#/home', goTo('#/strength'), { ...OPENING, total: 200 }),
  action('Strength: a letter in the search for moves', '#/strength', search, { longest: 50 }, openGallery),
  action('Statistics', '#/records', goTo('#/statistics'), OPENING),
  action('Settings', '#/home', openSettings, OPENING),
  action(
    'Settings: larger letters',
    '#/home',
    press('[role=dialog] button', '特大'),
    { longest: 50 },
    openDisplay,
  ),
  action('Groups', '#/home', goTo('#/groups'), { ...OPENING, total: 200 }),
  action("Groups: a team's talk", '#/home', goTo('#/groups/501/discussion'), OPENING),
  action('Groups: friends', '#/home', goTo('#/groups/friends'), OPENING),
  action('Segments', '#/home', goTo('#/segments'), OPENING),
  action('Library', '#/home', goTo('#/library'), OPENING),
  action('Inbox', '#/home', press('[data-bell-open-inbox]'), OPENING),
]
