import { asking, walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { createLive } from '@/lib/live/Live'
import { TabDialogs } from './console/dialogs/TabDialogs'
import { createConsoleLibrary } from './console/state/consoleLibrary'
import { LibraryTab } from './console/state/LibraryTab'
import { useAssetLibrary } from './editors/media-library/useAssetLibrary'
import { createElementLibrary } from './library/ElementLibrary'
import AuctionStage from './stage/auction/AuctionStage'
import { AuctionPaymentStatusPanel } from './stage/auction/payment/AuctionPaymentStatusPanel'

/**
 * Three different ids of 24 characters each; the cast turns the mapped array into a tuple, so that
 * each name is a plain string.
 */
const [ELEMENT, FOLDER, OTHER] = ['a', 'b', 'c'].map((letter) => letter.repeat(24)) as [
  string,
  string,
  string,
]

/**
 * A finished run with one bid of 100, the state from which the host may start again.
 */
const SOLD = {
  id: 'lot',
  type: 'auction',
  data: {
    item: { name: 'Print' },
    _auctionSession: { id: 'run', status: 'ended', current_price: 100, highest_bid: 100, total_bids: 1 },
  },
}

type Library = ReturnType<typeof createElementLibrary>

/**
 * Returns a function, so each entry builds its own library only when it is shown.
 */
const onLibrary = (folders: object[], act: (library: Library) => unknown) => () => {
  // The element lies in `FOLDER`. Deleting that folder therefore first moves it to `OTHER`, which
  // is why a PUT precedes the DELETE there.
  const elements = [{ id: ELEMENT, type: 'timer', name: 'Tea', folder_id: FOLDER }]
  const library = createElementLibrary({
    access: 'editor',
    load: async () => ({ folders, elements }) as never,
  })
  // The store has to be loaded before `act` runs: one entry removes `elements[0]`, which would be
  // undefined otherwise.
  return asking(() => library.store.reload().then(() => act(library)))
}

const onTab = { id: ELEMENT, type: 'timer', name: 'Tea' }

walkQuestions({
  'delete an element in the console': {
    // The tab is a bare object whose `remove` notes the id, so this entry expects a note in place
    // of a request.
    shows: (note) => (
      <TabDialogs
        tab={
          {
            dialog: createLive({ name: 'delete', element: onTab }),
            library: { store: createLive({ folders: [] }) },
            closeDialog: () => {},
            remove: async ({ id }: typeof onTab) => note(`delete ${id}`),
          } as never
        }
      />
    ),
    steps: [],
    no: 'Cancel',
    yes: 'Delete',
    sends: [`delete ${ELEMENT}`],
  },
  'delete an empty folder in the console': {
    shows: () => {
      // No elements are loaded here, so the DELETE of the folder is all that is expected.
      const tab = new LibraryTab(createConsoleLibrary())
      return asking(() => tab.removeFolder({ id: FOLDER, name: 'Old' }))
    },
    no: 'Keep it',
    yes: 'Delete',
    sends: [`DELETE /entities/element-folder/${FOLDER}`],
  },
  'delete an element': {
    shows: onLibrary([{ id: FOLDER }], ({ elements, store }) => elements.remove(store.get().elements[0]!)),
    no: 'Keep element',
    yes: 'Delete element',
    sends: [`DELETE /entities/element/${ELEMENT}`],
  },
  'delete a folder of elements': {
    shows: onLibrary([{ id: FOLDER, name: 'Old' }, { id: OTHER }], ({ folders }) =>
      folders.remove({ id: FOLDER, name: 'Old' }),
    ),
    no: 'Keep it',
    yes: 'Delete',
    sends: [
      `PUT /entities/element/${ELEMENT} {"folder_id":"${OTHER}","folderId":"${OTHER}","order":0}`,
      `DELETE /entities/element-folder/${FOLDER}`,
    ],
  },
  'delete a file of the asset library': {
    shows: () =>
      asking(
        ({ remove }) => remove({ id: ELEMENT, name: 'Logo' } as never),
        () => useAssetLibrary(null),
      ),
    no: 'Keep asset',
    yes: 'Delete asset',
    sends: [`DELETE /element/assets/${ELEMENT}`],
  },
  'start a sold auction again': {
    shows: (note) => {
      // Answers each command with success but notes the start alone, so that others the stage may
      // send don't count.
      const ask = async (name: string) => {
        if (name === 'auction:start') note(name)
        return { ok: true }
      }
      return (
        <AuctionStage
          element={SOLD as never}
          isStaged={false}
          stage={{
            view: 'host',
            isPlaybackAuthority: true,
            actions: { auction: { ask, onStandingChanged: () => () => {} } },
          }}
        />
      )
    },
    steps: ['Start again'],
    no: 'Cancel',
    yes: 'Start again',
    sends: ['auction:start'],
  },
  'refund the winner of an auction': {
    // Notes each command by name, whatever it is. The comma expression does so before it returns
    // the successful answer.
    shows: (note) => (
      <AuctionPaymentStatusPanel
        isHost
        bidding={{ ask: async (name: string) => (note(name), { ok: true }) } as never}
        standing={{ mayRefund: true, payment: { status: 'completed', amount: 20 } } as never}
      />
    ),
    steps: ['Refund'],
    no: 'Cancel',
    yes: 'Issue refund',
    sends: ['auction:refund'],
  },
})
