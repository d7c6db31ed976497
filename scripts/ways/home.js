/** Good morning */

const open = async (page) => {
  await page.reload()
  await page.getByText('本周', { exact: true }).first().waitFor()
}

export const ways = [{ name: 'Opening home', as: 'veteran', from: '#/home', go: open }]
