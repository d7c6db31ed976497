/* global document, localStorage, location, matchMedia */
;(() => {
  const root = document.documentElement
  const all = (selector) => [...document.querySelectorAll(selector)]

  // If the page has no fixed theme, its address may set one.
  const requested = /[#&]theme=(light|dark)(&|$)/.exec(location.hash)
  // A hash such as #a=1&theme=dark matches, while #theme=darker doesn't. A page already set to
  // light or dark keeps its theme.
  if (requested && root.dataset.theme === 'auto') root.dataset.theme = requested[1]

  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') for (const session of all('.session[open]')) session.open = false
  })

  const KEY = 'klvr.calendarCards.checks.v1'
  // Always returns a plain object. A missing entry parses to null and falls through to the empty
  // one, and unreadable JSON or blocked storage ends up in the catch.
  const readTicks = () => {
    try {
      const ticks = JSON.parse(localStorage.getItem(KEY))
      return ticks && typeof ticks === 'object' && !Array.isArray(ticks) ? ticks : {}
    } catch {
      return {}
    }
  }
  const count = (rounds) => {
    const done = rounds.querySelectorAll('input:checked').length
    for (const output of rounds.querySelectorAll('output')) output.value = done
    for (const bar of rounds.querySelectorAll('progress')) bar.value = done
  }

  const ticks = readTicks()
  for (const box of all('[data-key]')) {
    box.checked = box.dataset.key in ticks
    box.addEventListener('change', () => {
      // Reads the storage again instead of reusing the ticks from page load, so that ticks saved
      // by another tab in the meantime aren't overwritten.
      const now = readTicks()
      if (box.checked) now[box.dataset.key] = 1
      else delete now[box.dataset.key]
      try {
        localStorage.setItem(KEY, JSON.stringify(now))
      } catch {
        // The tick lasts until the page is closed.
      }
      count(box.closest('[data-rounds]'))
    })
  }
  // Has to run after the loop above, which restores the ticks that are counted here.
  for (const rounds of all('[data-rounds]')) count(rounds)

  for (const button of all('[data-open]')) {
    button.addEventListener('click', () => {
      for (const week of all('.week')) week.open = Boolean(button.dataset.open)
    })
  }
  const isDark = () =>
    root.dataset.theme === 'dark' ||
    (root.dataset.theme === 'auto' && matchMedia('(prefers-color-scheme: dark)').matches)
  for (const button of all('[data-theme-switch]')) {
    // The button names the theme it switches to, so it must be renamed after each switch. After
    // the first click the theme is no longer auto, and the system's preference stops mattering.
    const name = () => (button.textContent = isDark() ? '浅色' : '深色')
    button.addEventListener('click', () => {
      root.dataset.theme = isDark() ? 'light' : 'dark'
      name()
    })
    name()
  }
  // Hidden until now, because they do nothing without this script.
  for (const tool of all('[data-tool]')) tool.hidden = false
})()
