/*
 * Table tests for the download name of a contract's PDF and for the moment its link closes.
 */
import { expect, it } from 'vitest'
import { contractPdfFileName } from './contractPdfFileName'
import { isContractLinkOpen } from './expiry'

// Names are cut at 180 bytes: 90 × 2 for "é", but 1 + 44 × 4 = 177 for the emoji, as one more
// would need 181.
it.each([
  ['  Sales   Agreement.PDF ', 'SIGNED', 'Sales Agreement SIGNED.pdf'],
  [undefined, '', 'Contract.pdf'],
  ['..a/b:c\u202e. ', '', 'abc.pdf'],
  ['aux', '', 'Contract aux.pdf'],
  ['COM3.final', '', 'Contract COM3.final.pdf'],
  ['auxiliary', '', 'auxiliary.pdf'],
  ['e\u0301'.repeat(100), '', `${'é'.repeat(90)}.pdf`],
  [`a${'😀'.repeat(50)}`, '', `a${'😀'.repeat(44)}.pdf`],
])('names the PDF of %j', (title, suffix, name) => {
  expect(contractPdfFileName(title, suffix)).toBe(name)
})

// The end itself counts as over. The last text has 51 characters, one above the limit.
it.each([
  [null, true],
  ['2030-05-01T12:00:00.001Z', true],
  ['2030-05-01T12:00:00.000Z', false],
  [undefined, false],
  ['soon', false],
  ['1 May 2040'.padEnd(51), false],
])('a link that ends at %j is open: %j', (expiresAt, isOpen) => {
  expect(isContractLinkOpen(expiresAt, Date.parse('2030-05-01T12:00:00Z'))).toBe(isOpen)
})
