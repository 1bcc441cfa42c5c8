import { Fragment } from 'react'

/** A long web address as text: it wraps after its separators instead of within a word. */
export const WebAddress = ({ address }: { address: string }) =>
  address.split(/(?<=[/.\-?=&])/).map((piece, index) => (
    <Fragment key={index}>
      {piece}
      <wbr />
    </Fragment>
  ))
