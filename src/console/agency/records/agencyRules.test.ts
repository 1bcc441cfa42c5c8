/*
 * Pins the edge cases of small rules used across the agency portal: domains, brand assets,
 * hand-off settings, sender checks, dashboard widgets and text encodings. The cases are mostly
 * tables of inputs with the expected outcome, chosen at or just past a limit.
 */
import { expect, it } from 'vitest'
import { findHandoffFault, validateAgencyBrandAsset } from '@/lib/agency/agencyBrand'
import { readTextFile } from '@/lib/csv/readCsv'
import { normalizeDashboardWidgets } from '../pages/dashboard/dashboardWidgets'
import { describeSenderDomain } from '../pages/settings/HandoffSenderDomainStatus'
import { splitCustomDomain } from './agencyRecords'

// Covers a scheme in capitals with a path, doubled dots on both sides of the three-label limit,
// and no domain.
it.each([
  ['HTTPS://live.example.com/a/b', 'live', 'example.com'],
  ['example..com', '', 'example..com'],
  ['a..b.c', 'a', 'b.c'],
  [undefined, '', ''],
])('splits the domain %s', (stored, subdomainPrefix, rootDomain) => {
  expect(splitCustomDomain(stored)).toMatchObject({ subdomainPrefix, rootDomain })
})

// An empty verdict means accepted. An icon file passes as a favicon by its name alone, without a
// type, but not as a logo. The sizes show the limits: 2048 KB is still a valid PNG logo and 2049
// is not, while an SVG of 600 KB already fails.
it.each([
  ['a.ico', '', 1, 'favicon', /^$/],
  ['a.ico', '', 1, 'logo', /or SVG file/],
  ['a', 'image/x-icon', 1, 'logo', /or SVG file/],
  ['a.svg', 'image/svg+xml', 600, 'logo', /512KB/],
  ['a.png', 'image/png', 501, 'favicon', /500KB/],
  ['a.png', 'image/png', 2048, 'logo', /^$/],
  ['a.png', 'image/png', 2049, 'logo', /2MB/],
])('judges %s (%s, %i KB) as a %s', (name, type, kilobytes, kind, verdict) => {
  expect(validateAgencyBrandAsset({ name, type, size: kilobytes * 1024 }, kind)).toMatch(verdict)
})

// A sender name may have 120 characters but not 121, nor a tab, and the reply address must be a
// single one.
it.each([
  [{ senderName: 'n'.repeat(120) }, undefined],
  [{ senderName: 'n'.repeat(121) }, 'senderName'],
  [{ senderName: 'Desk\t' }, 'senderName'],
  [{ replyToEmail: 'a@example.com, b@example.com' }, 'replyToEmail'],
])('finds the fault of the hand-off settings %#', (typed, field) => {
  const blank = {
    defaultEmail: '',
    senderName: '',
    senderEmail: '',
    replyToEmail: '',
    allowDoctorOverride: false,
  }
  expect(findHandoffFault({ ...blank, ...typed })?.field).toBe(field)
})

it.each([
  [{}, 'Verified', /^SPF/],
  [{ draft: '' }, 'Unsaved', /^Leave sender/],
  [{ hasFailed: true }, 'Pending', /could not be reached/],
  [{ saved: 'b@x.com', draft: 'b@x.com' }, 'Pending', /^Waiting/],
])('trusts a sender check only for the address in the field: %j', (facts, status, explanation) => {
  const answer = { senderEmail: 'a@x.com', status: 'Verified' as const, defaultFromEmail: '', records: [] }
  const usual = { saved: 'a@x.com', draft: 'a@x.com', isChecking: false, hasFailed: false, answer }
  expect(describeSenderDomain({ ...usual, ...facts })).toMatchObject({
    status,
    explanation: expect.stringMatching(explanation),
  })
})

it('mends a stored list of widgets', () => {
  const stored = [{ id: 'gone' }, { id: 'rooms', enabled: false }, { id: 'rooms' }]
  // The unknown 'gone' is dropped, the first 'rooms' wins over its duplicate and stays off, and
  // the absent 'metrics' is added switched on. The match also checks the length of the list.
  expect(normalizeDashboardWidgets(stored)).toMatchObject([
    { id: 'rooms', enabled: false },
    { id: 'metrics', enabled: true },
  ])
})

// The last byte in latin1 is not valid UTF-8, and the utf16le text starts with a byte order mark
// that must not reach the result.
it.each([
  ['José', 'utf8'],
  ['José', 'latin1'],
  ['\uFEFFJosé', 'utf16le'],
] as const)('reads %s from a file in %s', async (content, encoding) => {
  expect(await readTextFile(new Blob([Buffer.from(content, encoding)]))).toBe('José')
})
