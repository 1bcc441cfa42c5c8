/*
 * Fills the demo account with sample elements, so that checks find folders, loose elements, a
 * shared library and pictures in known places. The lists of samples are fixed data; the inner
 * functions `fill` and `addFolder` turn them into records, folder first because its elements carry
 * its id. A second account owner is made up on the way to own the shared folder, and the pictures
 * come last because they have to be saved as files before their records can be written.
 */
import type { AnyRecord } from '@protocol/fields'
import { readPoll } from '@/elements/records/poll'
import { createDefaultSpinWheel, withWheelUseCase } from '@/elements/records/wheel/wheelDraft'
import type { Platform, Seed } from '../../platform'
import { drawPicture } from '../../services/integrations/drawPicture'
import { ASSETS } from './assetRoutes'
import { designed } from './designed'
import { ELEMENT_FOLDERS, ELEMENTS, SHARED_LIBRARIES } from './libraryRecords'

type Sample = readonly [type: string, name: string, data: AnyRecord]

/**
 * The designed poll takes its options as objects, so 'Hiring' becomes { text: 'Hiring' }. The
 * polls that go through readPoll are given plain texts instead.
 */
const options = (...texts: string[]) => texts.map((text) => ({ text }))

const SHOW: readonly Sample[] = [
  [
    'talking_point',
    'Welcome',
    designed('studio', 'lower', { headline: 'Welcome! Tell us in the chat where you are joining from.' }),
  ],
  [
    'poll',
    'Next topic',
    designed('studio', 'right', {
      question: 'What should we cover next?',
      poll_type: 'multiple_choice',
      options: options('Pricing', 'Hiring', 'Product tour'),
    }),
  ],
  [
    'poll',
    'How was today?',
    readPoll({
      name: 'How was today?',
      question: 'How was today’s session?',
      options: ['Great', 'Good', 'Could be better'],
    }),
  ],
  ['timer', 'Coffee break', { timer_type: 'countdown_duration', durationSeconds: 300, labelText: 'Back in' }],
]

/**
 * The name is set after the spread, so 'Prize wheel' replaces whatever name the wheel's draft
 * brings along.
 */
const SELLING: readonly Sample[] = [
  [
    'spin_wheel',
    'Prize wheel',
    { ...withWheelUseCase(createDefaultSpinWheel(), 'discount'), name: 'Prize wheel' },
  ],
  ['qr_code', 'Scan for the handout', { url: 'https://example.com/handout', label: 'Get the handout' }],
  ['crypto_ticker', 'Markets', { symbols: ['BTC', 'ETH', 'SOL'] }],
]

const STARTERS: readonly Sample[] = [
  [
    'talking_point',
    'Questions welcome',
    designed('editorial', 'lower', { headline: 'Questions are welcome at any time.' }),
  ],
  [
    'timer',
    'Starting soon',
    { timer_type: 'countdown_duration', durationSeconds: 120, labelText: 'Starting in' },
  ],
  [
    'poll',
    'Icebreaker',
    readPoll({ name: 'Icebreaker', question: 'Coffee or tea?', options: ['Coffee', 'Tea'] }),
  ],
  [
    'contract',
    'Guest release',
    {
      allow_proposals: true,
      content:
        'Guest release\n\n1. The guest agrees to be recorded in this session.\n\n2. The host may publish the recording, whole or in parts.\n\n3. The guest keeps all rights to their own slides and ideas.',
    },
  ],
]

/** For checks: folders of the demo account, loose elements, a folder that another account shares, and pictures. */
export async function seedElements({ records, files }: Platform, { hostId, isForChecks }: Seed) {
  if (!isForChecks) return
  // The place in the list becomes the element's order, counted from 0 in each call: in SHOW the
  // welcome gets 0 and the coffee break 3. A folderId of null leaves the elements loose.
  const fill = (ownerId: string, folderId: string | null, samples: readonly Sample[]) =>
    samples.forEach(([type, name, data], order) =>
      records.of(ELEMENTS).create({ ownerId, folderId, type, name, data, order }),
    )
  const addFolder = (ownerId: string, folder: AnyRecord, samples: readonly Sample[]) => {
    const { id } = records.of(ELEMENT_FOLDERS).create({ ownerId, ...folder })
    fill(ownerId, id, samples)
    return id
  }
  addFolder(hostId, { name: 'Weekly show', color: '#6a1fbf', order: 0, isDefault: true }, SHOW)
  addFolder(hostId, { name: 'Spring launch', color: '#00c853', order: 1 }, SELLING)
  addFolder(hostId, { name: 'Ideas', color: '#d97706', order: 2 }, [])
  fill(hostId, null, [
    ['qr_code', 'Feedback form', { url: 'https://example.com/feedback', label: 'Tell us what you think' }],
  ])
  // This id belongs to no folder created here, so the timer points into nowhere. The room library
  // has to list it among the unfiled elements instead of losing it.
  fill(hostId, records.nextId(), [['timer', 'Lightning talk', { timer_type: 'countup' }]])

  const agencyId = records.nextId()
  const folderId = addFolder(agencyId, { name: 'Show starters', color: '#0891b2', order: 100 }, STARTERS)
  records
    .of(SHARED_LIBRARIES)
    .create({ ownerId: agencyId, folderId, ownerName: 'Lumen Agency', sharedWith: [hostId] })

  for (const [name, folder] of [
    ['Sunrise backdrop', 'Backdrops'],
    ['Ocean at night', 'Backdrops'],
    ['Forest cover', null],
  ] as const) {
    // The file is saved first, because the record needs its address and size.
    const file = await files.save(`${name}.svg`, drawPicture(name), hostId)
    records.of(ASSETS).create({
      ownerId: hostId,
      name,
      folder,
      type: 'image',
      url: files.urlOf(file),
      fileSize: file.size,
      mimeType: 'image/svg+xml',
    })
  }
}
