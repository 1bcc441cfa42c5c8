/** The data of a ready-made designed element. */
export const designed = (preset: string, zone: string, content: object) => ({
  ...content,
  design: { v: 2, preset, motion: 'lively', zone },
})
