/** Suggested questions about the chapter from which the runner came */
export const CHAPTER_STARTERS = [
  { key: 'library_cycle_fit', prompt: '这章的方法适合我现在的训练周期吗？' },
  { key: 'library_recent_gap', prompt: '和我最近两周的训练对比差在哪？' },
  { key: 'library_next_week_tweak', prompt: '按这章思路怎么微调我下周的关键课？' },
]
