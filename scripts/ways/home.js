/** The first visit, and good morning */

async function open(page) {
  await page.goto('/')
  await page.waitForLoadState('networkidle')
}

export const ways = [
  { name: 'First visit', go: open, goal: { scripts: 158 } },
  { name: 'Home', as: 'veteran', go: open, goal: { scripts: 262, requests: 60 } },
]
