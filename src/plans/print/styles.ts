/** Only uses fonts that are on the device */
export const PRINT_STYLES = `
* { box-sizing: border-box; margin: 0; padding: 0; font-style: normal; list-style: none; }
body {
  background: #fff;
  color: #1d1a14;
  font: 13px/1.5 Inter, -apple-system, 'Segoe UI', Roboto, 'Liberation Sans', 'PingFang SC', 'HarmonyOS Sans SC', 'Microsoft YaHei', 'Noto Sans CJK SC', sans-serif;
  font-variant-numeric: tabular-nums;
}
body > * { margin-bottom: 14px; }
small { font-size: 12px; }
.quiet, small { color: #67635a; }
h1 { font-size: 26px; line-height: 1.3; }
h2 { font-size: 15px; }
em { flex: none; font-size: 12px; font-weight: 600; }
li, article { overflow-wrap: anywhere; }

/* What is tinted has its colour under the words, so that it prints the same in every browser. */
.week li, .week em { position: relative; isolation: isolate; }
.week li.active::before, .week em::before {
  content: '';
  position: absolute;
  inset: 0;
  z-index: -1;
  border-radius: inherit;
  background: var(--zone);
  opacity: 0.15;
}

.cover { display: flex; align-items: flex-end; justify-content: space-between; gap: 24px; }
.countdown { flex: none; font-size: 16px; line-height: 1; color: #255940; text-align: right; }
.countdown small { display: block; line-height: 2; }
.countdown b { font-size: 60px; }

.volume { border: 1px solid #e2ded5; background: #fffdfa; padding: 12px 14px; }
.volume h2 { display: flex; gap: 14px; align-items: baseline; }
.volume h2 span { font-size: 12px; font-weight: 400; }
.volume h2 span::before {
  content: '';
  display: inline-block;
  width: 10px;
  height: 10px;
  margin-right: 4px;
  background: var(--zone);
}
.volume ol { display: flex; align-items: flex-end; height: 170px; text-align: center; }
.volume li { flex: 1 1 0; min-width: 0; padding: 0 3px; white-space: nowrap; }
.volume li b, .volume li i, .volume li small { display: block; }
.volume li i { max-width: 64px; margin: 2px auto; background: var(--zone); }
.many li { padding: 0 1px; }
.many li b, .many li small { font-size: 9px; letter-spacing: -0.03em; }

.paces h2 { margin-bottom: 6px; }
.paces span { display: inline-block; margin: 0 6px 6px 0; padding: 3px 12px; border-radius: 99px; background: #f1eee7; font-size: 12px; }

.points, .point { margin-bottom: 0; }
.point { display: grid; grid-template-columns: 64px 128px 1fr 72px; gap: 10px; padding: 5px 0; border-top: 1px solid #e2ded5; }
.point :nth-child(4) { text-align: right; }
.point p { grid-column: 1 / -1; font-size: 12px; }

.head { display: flex; align-items: baseline; gap: 12px; padding-bottom: 8px; border-bottom: 3px double #1d1a14; }
.head h2 { font-size: 22px; }
.head b { margin-left: auto; font-size: 15px; }
.week ol { display: grid; grid-template-columns: repeat(7, 1fr); gap: 6px; margin: 12px 0 14px; }
.week li { display: flex; flex-direction: column; min-width: 0; min-height: 104px; padding: 6px 7px; border: 1px solid #e2ded5; }
.week li.active { border-color: var(--zone); }
.week li.key { border: 2px dashed var(--zone); }
.week li b { margin-top: 5px; font-size: 15px; line-height: 1.25; word-break: keep-all; }
.week li.race, .week li.race small { color: #fff; }
.week li.race::before { opacity: 1; }
.week li span { font-size: 12px; line-height: 1.25; }
.week li strong { font-size: 22px; }
.week li em { margin: auto -7px -6px; padding: 2px 7px; }

article { padding: 7px 12px; margin-top: 7px; border: 1px solid #e2ded5; background: #fffdfa; }
article.key { border: 1.5px solid #1d1a14; }
h3 { display: flex; align-items: center; gap: 8px; font-size: 14px; }
h3::before { content: ''; flex: none; width: 9px; height: 9px; border-radius: 50%; background: var(--zone); }
h3 em { padding: 1px 9px; border-radius: 99px; }
h3 span { margin-left: auto; }
dl { display: grid; grid-template-columns: 44px 1fr; gap: 0 8px; margin-top: 2px; }
dt { color: #67635a; }
dd span:not(.dots) { display: inline-block; margin-right: 16px; }
.dots { margin-left: 6px; }
.dots i { display: inline-block; width: 9px; height: 9px; margin-right: 3px; border: 1.5px dashed var(--zone); border-radius: 50%; }
article p { margin-top: 4px; padding-top: 4px; border-top: 1px solid #e2ded5; font-size: 12px; color: #67635a; }
`
