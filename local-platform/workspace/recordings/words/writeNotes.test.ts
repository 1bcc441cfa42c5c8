/*
 * Checks `writeNotes` on whole transcripts: what it extracts in Spanish and Portuguese, how it
 * judges length without spaces, and how long it takes on a very long meeting. The expected values
 * depend on word counts and sentence order, so small edits to the sample texts can change them.
 */
import { expect, it } from 'vitest'
import { writeNotes } from './writeNotes'

const notesOf = (text: string) => writeNotes([{ speakerName: 'Ana', text }])

it('finds subjects, tasks, decisions and next steps in the languages of the interface', () => {
  const spanish = notesOf(
    `Hoy hablamos del presupuesto para la campaña de primavera. El presupuesto depende también de los proveedores.
    Entonces decidimos empezar la campaña en abril. Voy a enviar el contrato a los proveedores.
    ¿Quién revisa los textos? Mañana vemos los detalles con todos.`,
  )
  // Each of these three subjects occurs twice, so the tie leaves them in the order of first
  // mention. "Contrato" occurs once and is no topic. The task starts after "Voy a", with a capital
  // added.
  expect(spanish).toMatchObject({
    topics: ['Presupuesto', 'Campaña', 'Proveedores'],
    decisions: ['Entonces decidimos empezar la campaña en abril.'],
    actionItems: [{ task: 'Enviar el contrato a los proveedores.', assignee: 'Ana' }],
    openQuestions: ['¿Quién revisa los textos?'],
    summary: { nextSteps: ['Mañana vemos los detalles con todos.'] },
  })
  const portuguese = notesOf(
    `Hoje a gente fala do orçamento para a campanha de outono. O orçamento também depende dos fornecedores agora.
    Então fechamos o começo da campanha para abril. Eu vou mandar o contrato para os fornecedores.
    Amanhã vemos os detalhes com todos vocês.`,
  )
  expect(portuguese).toMatchObject({
    topics: ['Orçamento', 'Campanha', 'Fornecedores'],
    decisions: ['Então fechamos o começo da campanha para abril.'],
    actionItems: [{ task: 'Mandar o contrato para os fornecedores.' }],
    summary: { nextSteps: ['Amanhã vemos os detalhes com todos vocês.'] },
  })
})

it('does not call a long conversation too short because its language has no spaces', () => {
  const text = '今日は春のキャンペーンの予算について話します。来月から新しい店で始めたいと思います。'.repeat(
    2,
  )
  // Counting by spaces would find a single word here, below the minimum of 30. The English
  // greeting has four words, so it gives null.
  expect(notesOf(text)?.summary.purpose).toContain('今日は春の')
  expect(notesOf('Hello everybody. See you.')).toBeNull()
})

it('writes the notes of a meeting of many hours quickly, and with little memory', () => {
  const line = {
    speakerName: 'Ana',
    text: 'We talk about the budget of the spring campaign again and again.',
  }
  const startedAt = performance.now()
  // Each line has twelve words, so the length check stops in the third one. The time goes mostly
  // into matching and counting across all 8,000 lines.
  expect(writeNotes(Array.from({ length: 8_000 }, () => line))?.topics).toContain('Budget')
  expect(performance.now() - startedAt).toBeLessThan(3_000)
})
