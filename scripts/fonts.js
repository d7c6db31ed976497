/**
 * Makes the three font files of a first visit from npm packages: Inter for text, and for titles a serif font in two
 * files, Chinese and Latin. The Chinese one contains only the most frequent characters and those of the fixed titles in
 * the source.
 */

import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import subsetFont from 'subset-font'
import { root } from './lib/run.js'

const target = join(root, 'src/ui/fonts')
const packaged = (path) => readFile(join(root, 'node_modules', path))

const latin = String.fromCharCode(...Array.from({ length: 0x7e - 0x20 + 1 }, (_, index) => 0x20 + index))
const signs = '°±·×–…′″←↑→↓−'

const frequent =
  '的一是在不了有和人这中大为上个国我以要他时来用们生到作地于出就分对成会可主发年动同工也能下过子说产种面而方后多定行学法所民得经十三之进着等部度家电力里如水化高自二理起小物现实加量都两体制机当使点从业本去把性好应开它合还因由其些然前外天政四日那社义事平形相全表间样与关各重新线内数正心反你明看原又么利比或但质气第向道命此变条只没结解问意建月公无系军很情者最立代想已通并提直题党程展五果料象员革位入常文总次品式活设及管特件长求老头基资边流路级少图山统接知较将组见计别她手角期根论运农指几九区强放决西被干做必战先回则任取据处队南给色光门即保治北造百规热领七海口东导器压志世金增争济阶油思术极交受联什认六共权收证改清己美再采转更单风切打白教速花带安场身车例真务具万每目至达走积示议声报斗完类八离华名确才科张信马节话米整空元况今集温传土许步群广石记需段研界拉林律叫且究观越织装影算低持音众书布复容儿须际商非验连断深难近矿千周委素技备半办青省列习响约支般史感劳便团往酸历市克何除消构府称太准精值号率族维划选标写存候毛亲快效斯院查江型眼王按格养易置派层片始却专状育厂京识适属圆包火住调满县局照参红细引听该铁价严' +
  '注册创账户密码登录退训练恢复介绍'

/** The Chinese text of all titles that `titlePatterns` find in the source */
async function fixedTitles(folder) {
  let text = ''
  for (const entry of await readdir(folder, { withFileTypes: true, recursive: true })) {
    if (!entry.isFile() || !/\.(vue|ts)$/.test(entry.name) || entry.name.endsWith('.test.ts')) continue
    const source = await readFile(join(entry.parentPath, entry.name), 'utf8')
    for (const pattern of titlePatterns) for (const [, title] of source.matchAll(pattern)) text += title
  }
  return text.replaceAll(/[^\u3000-\u9fff\uff00-\uffef]/g, '')
}
const titlePatterns = [
  /class="[^"]*\btitle\b[^"]*"[^>]*>([^<]*)</g,
  /<EmptyNote[^>]*>([^<]*)</g,
  /\b\w*(?:title|heading|headline|fallback)\w*\s*[:=(]+\s*["'`]([^"'`]*)["'`]/gi,
  /\breturn '([^']{2,4}好)'/g,
]

const serif = '@fontsource/noto-serif-sc/files/noto-serif-sc'
const titles = [...new Set(frequent + (await fixedTitles(join(root, 'src'))))].sort().join('')
const cutBefore = await readFile(join(target, 'characters.txt'), 'utf8').catch(() => '')
if (titles === cutBefore) process.exit()

const files = {
  'inter.woff2': subsetFont(await packaged('inter-ui/variable/InterVariable.woff2'), latin + signs, {
    targetFormat: 'woff2',
    variationAxes: { wght: { min: 400, max: 700 }, opsz: 14 },
    layoutFeatures: ['kern', 'calt', 'ccmp', 'tnum', 'ss01'],
  }),
  'title.woff2': subsetFont(await packaged(`${serif}-chinese-simplified-700-normal.woff2`), titles, {
    targetFormat: 'woff2',
  }),
  'title-latin.woff2': subsetFont(
    await packaged(`${serif}-latin-700-normal.woff2`),
    latin.replaceAll(/[^A-Za-z]/g, ''),
    { targetFormat: 'woff2' },
  ),
}
await mkdir(target, { recursive: true })
for (const [name, font] of Object.entries(files)) await writeFile(join(target, name), await font)
await writeFile(join(target, 'characters.txt'), titles)
