import { isRecord } from '@protocol/fields'
import { readStoredRecord, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import type { PublicOrder, StartedOrder } from '../../records/selling/commerce'
import type { OrderedCart } from './PlacedOrder'

/**
 * An order as its buyer's tab keeps it. Phones may unload the event's page while somebody pays on
 * another one. After a reload it must not ask anybody to order or pay again.
 */
export interface KeptOrder {
  started: StartedOrder
  bill: OrderedCart
  /** Set once it is paid and the actions after the purchase have run. */
  paid?: PublicOrder
}

export interface OrderMemory {
  recall: () => KeptOrder | null
  keep: (order: KeptOrder) => void
  forget: () => void
}

/** Remembers the latest order of one buyer at one checkout. */
export function openOrderMemory(buyerAndCheckout: string): OrderMemory {
  const key = `halvo:checkout-order:${buyerAndCheckout}`
  return {
    recall() {
      const kept = readStoredRecord('sessionStorage', key)
      return isRecord(kept.started) && isRecord(kept.bill) ? (kept as unknown as KeptOrder) : null
    },
    keep: (order) => void writeStorageItem('sessionStorage', key, JSON.stringify(order)),
    forget: () => removeStorageItem('sessionStorage', key),
  }
}
