/** These CSS variables in light or dark, whatever the app itself shows, as declarations for a page's `:root` */
export function paperColors(variables: readonly string[], look: 'paper' | 'dark' = 'paper'): string {
  const paper = document.createElement('i')
  paper.className = look
  document.body.append(paper)
  const values = getComputedStyle(paper)
  const declarations = variables.map((name) => `${name}: ${values.getPropertyValue(name)};`).join(' ')
  paper.remove()
  return declarations
}
