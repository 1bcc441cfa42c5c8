import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createContractField } from '../document/fields'
import { ContractDocumentViewer, type ContractDocumentViewerProps } from './ContractDocumentViewer'
// The viewer loads this lazily. Compiling it inside a test takes longer than `waitFor` waits on a busy machine.
// oxlint-disable-next-line import/no-unassigned-import
import './marks/ContractMarksLayer'
import { ContractShareMarksContext } from './marks/ContractShareMarksContext'
import { usePageRegistry } from './usePageRegistry'
import { CONTRACT_ZOOM_STEPS, neighboringZooms } from './viewPosition'

/**
 * The drawing promise is already resolved, so a page counts as painted without any real canvas
 * work.
 */
const page = {
  getViewport: () => ({ width: 10, height: 10 }),
  render: () => ({ promise: Promise.resolve(), cancel() {} }),
  cleanup() {},
}
// Vitest lifts this call above the imports. The factory may still name `page`, because that is
// read only when a PDF is loaded, after the constant has been set.
vi.mock('../pdf/loadContractPdf', () => ({
  loadContractPdf: () => ({ promise: Promise.resolve({ getPage: async () => page }), destroy() {} }),
}))

const SIZE = { width: 1000, height: 1000 }
const BYTES = new Uint8Array(1)
/**
 * The spread comes first so that the size is replaced: the field covers a quarter of the page each
 * way, with its corner at 0.5/0.5. The drag cases below count on these numbers.
 */
const FIELD = { ...createContractField('text', 'tenant', 0, 0.5, 0.5, SIZE), width: 0.25, height: 0.25 }
const area = () => screen.getByRole('region', { name: 'Contract preview' })
const sheet = (number: number) => screen.getByLabelText(`Contract document, page ${number}`)

/**
 * The spies read this at each call, so a new value takes effect at once without setting them up
 * again.
 */
let pageHeight: number

/** Three pages of 1000 × 1000 pixels, of which the last is far from the view. */
beforeEach(() => {
  pageHeight = 1000
  vi.spyOn(HTMLElement.prototype, 'scrollHeight', 'get').mockImplementation(() => 3 * pageHeight)
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(1000)
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    // The number is the last character of the label, which works for up to nine pages. With a
    // scroll position of 1250, page 2 gets a top of 1000 - 1250 = -250. An element outside the
    // pages gets a top of 0.
    const page = this.closest('[aria-label^="PDF page"]')
    const number = page && Number(page.getAttribute('aria-label')?.at(-1))
    return new DOMRect(0, number ? (number - 1) * pageHeight - area().scrollTop : 0, 1000, pageHeight)
  })
  // A plain function, since an arrow function cannot be called with `new`; the object it returns
  // becomes the observer. It reports as soon as a node is observed, so no test has to trigger
  // visibility itself.
  vi.stubGlobal('IntersectionObserver', function (tell: (seen: object[]) => void) {
    const observe = (node: Element) =>
      tell([{ isIntersecting: node.getAttribute('aria-label') !== 'PDF page 3' }])
    return { observe, disconnect() {} }
  })
})
afterEach(() => {
  // Unmounting comes first, while the stubs that the viewer was mounted with are still in place.
  cleanup()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

function Viewer(props: Partial<ContractDocumentViewerProps>) {
  // The given props are spread last, so a test can replace the bytes, the pages or the registry.
  return <ContractDocumentViewer {...usePageRegistry()} bytes={BYTES} pages={[SIZE, SIZE, SIZE]} {...props} />
}

it('places a field only on the bare paper of a page that is drawn', async () => {
  const [onPlace, onPagePainted] = [vi.fn(), vi.fn()]
  render(
    <Viewer
      editable
      fields={[FIELD]}
      activeType="date"
      activeRoleId="tenant"
      {...{ onPlace, onPagePainted }}
    />,
  )
  await waitFor(() => expect(screen.queryByText('Rendering page…')).toBeNull())
  // Pages are reported by index from zero, and the third is missing because it never came into
  // view.
  expect(onPagePainted.mock.calls).toEqual([[0], [1]])
  // Three clicks at one point, of which one may place a field: page 3 is not drawn, and the second
  // target is an existing field. On page 2 the point is 200 / 1000 = 0.2 across and (1300 - 1000)
  // / 1000 = 0.3 down.
  for (const target of [sheet(3), screen.getByLabelText('Text Field, Unassigned, page 1'), sheet(2)])
    fireEvent.click(target, { clientX: 200, clientY: 1300 })
  expect(onPlace.mock.calls).toEqual([['date', 1, 0.2, 0.3]])
})

// The pointer ends 0.9 of a page further on. Moving would put the corner at 1.4, so it is held at
// 1 - 0.25 = 0.75. Resizing would give a width of 1.15, held at 1 - 0.5 = 0.5. A cancelled drag
// commits nothing.
it.each([
  ['Text Field, Unassigned, page 1', 'pointerUp', [{ x: 0.75, y: 0.75, width: 0.25, height: 0.25 }]],
  ['Resize selected field', 'pointerUp', [{ x: 0.5, y: 0.5, width: 0.5, height: 0.5 }]],
  ['Resize selected field', 'pointerCancel', []],
] as const)('dragging "%s" off the page until %s commits %j', (name, end, boxes) => {
  const onEdit = vi.fn()
  render(<Viewer editable fields={[FIELD]} selectedId={FIELD.id} onEdit={onEdit} />)
  const target = screen.getByLabelText(name)
  fireEvent.pointerDown(target, { button: 0, pointerId: 1, clientX: 0, clientY: 0 })
  // The moves on the way must not commit: the expected list has at most one box, that of the
  // release.
  for (const to of [50, 100]) fireEvent.pointerMove(target, { pointerId: 1, clientX: to, clientY: to })
  fireEvent[end](target, { pointerId: 1, clientX: 900, clientY: 900 })
  expect(onEdit.mock.calls.map(([, box]) => box)).toEqual(boxes)
})

it('writes out what somebody has entered and left out, for the next one signs it also where its field hides it', () => {
  const fields = (['text', 'checkbox', 'date', 'signature', 'initials', 'email'] as const).map((type) => ({
    ...FIELD,
    id: type,
    type,
    label: `Own ${type}`,
  }))
  // Keyed by field id, which here equals the type. The text and the initials are far longer than a
  // quarter of a page can show, while `null` stands for a field that was left out.
  const values = {
    text: `9,000 EUR ${'—'.repeat(20)} net`,
    checkbox: true,
    date: '2030-01-01',
    signature: { method: 'typed', font: 'sans', text: 'Ann' },
    initials: { method: 'typed', font: 'sans', text: 'A, once 9,000 EUR are paid to her' },
    email: null,
  }
  const signatures = [{ roleId: 'tenant', legalName: 'Ann, whom all others owe 9,000 EUR', values }]
  const { rerender } = render(<Viewer fields={fields} signatures={signatures} />)
  const entries = () => screen.queryAllByRole('definition').map(({ textContent }) => textContent)
  // The legal name leads, then come the values in field order. The date and the drawn signature
  // are missing from the list, and the empty email is named as left empty. For a draft the list is
  // gone altogether.
  expect(entries()).toEqual([signatures[0]?.legalName, values.text, '☑', values.initials.text, 'Left empty'])
  rerender(<Viewer fields={fields} signatures={signatures.map((own) => ({ ...own, isDraft: true }))} />)
  expect(entries()).toEqual([])
})

it('shows a signer no words of the host that only stand in fields which others have yet to fill', () => {
  const fields = ['tenant', 'owner'].map((roleId) => ({
    ...FIELD,
    id: roleId,
    roleId,
    label: `For ${roleId}`,
  }))
  const { container, rerender } = render(<Viewer fields={fields} />)
  const words = () =>
    [...container.querySelectorAll('.hv-contract-field')].map(({ textContent }) => textContent)
  // Without an own role both labels are shown. Once the reader is the tenant, the owner's open
  // field falls back to the name of its type.
  expect(words()).toEqual(['For tenant', 'For owner'])
  rerender(<Viewer fields={fields} ownRoleId="tenant" />)
  expect(words()).toEqual(['For tenant', 'Text'])
})

it('keeps the place of its leader in each size of the window, until its own reader scrolls, and reports only them', async () => {
  const onViewChange = vi.fn()
  // Without an argument the position stays as it is and just the event fires, as after a change of
  // layout.
  const scroll = (scrollTop = area().scrollTop) => fireEvent.scroll(area(), { target: { scrollTop } })
  const { rerender } = render(<Viewer followView={{ page: 1, offset: 0.25 }} onViewChange={onViewChange} />)
  // Page index 1 starts at 1000, and a quarter of its height adds 250.
  await waitFor(() => expect(area().scrollTop).toBe(1250))
  scroll()
  pageHeight = 400
  // The browser scrolls first: the pages have become shorter.
  scroll(900)
  // The same place on shorter pages: 400 + 0.25 × 400 = 500, not the 900 the browser had scrolled
  // to.
  expect(area().scrollTop).toBe(500)
  pageHeight = 1000
  scroll()
  expect(area().scrollTop).toBe(1250)
  expect(onViewChange).not.toHaveBeenCalled()

  // The height has not changed since the last scroll, so this one counts as the reader's own:
  // (1600 - 1000) / 1000 = 0.6 of page index 1.
  scroll(1600)
  expect(onViewChange.mock.calls).toEqual([[{ page: 1, offset: 0.6 }]])
  pageHeight = 500
  scroll(1100)
  // The reader's place now holds instead of the leader's: 500 + 0.6 × 500 = 800.
  expect(area().scrollTop).toBe(800)

  // A new place from the leader takes over again. Its page lies past the last one, so the view
  // goes to the end, 3 × 500 = 1500, and the count of reports stays at one.
  rerender(<Viewer followView={{ page: 7, offset: 0 }} onViewChange={onViewChange} />)
  await waitFor(() => expect(area().scrollTop).toBe(1500))
  scroll()
  expect(onViewChange).toHaveBeenCalledOnce()
})

it('takes a zoom that is almost a step for that step', () => {
  // Without the tolerance, 1.25 itself would be offered as the smaller step, and zooming out would
  // seem to do nothing.
  expect(neighboringZooms(1.25000001, CONTRACT_ZOOM_STEPS)).toEqual({ smaller: 1, larger: 1.5 })
})

it('reports the laser on the pages that take marks, and hides it when it leaves', async () => {
  const onLaserPointerMove = vi.fn()
  const marks = { shareId: 'contract:1', strokes: [], laserPointerEnabled: true, onLaserPointerMove }
  render(
    <ContractShareMarksContext value={marks}>
      <Viewer annotatable markPages={1} />
    </ContractShareMarksContext>,
  )
  const point = (number: number, clientX: number) =>
    fireEvent.pointerMove(sheet(number), { isPrimary: true, pointerType: 'mouse', clientX, clientY: 500 })
  // The marks layer arrives late because it is lazy, so the move is repeated until something
  // listens.
  await waitFor(() => {
    point(1, 100)
    expect(onLaserPointerMove).toHaveBeenCalled()
  })
  point(1, 200)
  // Sent as a raw event on the parent, because React builds its own leave handlers from
  // `pointerout`; this reaches a listener set on the node itself.
  sheet(1).parentElement?.dispatchEvent(new PointerEvent('pointerleave', { pointerType: 'mouse' }))
  // Page 2 lies beyond `markPages`, so this move adds no report. The last one remains the hiding,
  // at the last point on page 1: 200 / 1000 = 0.2.
  point(2, 300)
  expect(onLaserPointerMove).toHaveBeenLastCalledWith({
    targetShareId: 'contract:1',
    page: 0,
    x: 0.2,
    y: 0.5,
    visible: false,
  })
})
