import { expect } from '@playwright/test'
import type { Visitor } from '../people/Visitor'

/** What a host does who prepares, sends and signs a contract. */
export const contractEditorVerbs = (visitor: Visitor) => ({
  /** Opens the editor on a PDF, in a new folder. */
  async startsContract(name: string, pdf: Uint8Array) {
    const file = { name: `${name}.pdf`, mimeType: 'application/pdf', buffer: Buffer.from(pdf) }
    await visitor.opens('/Dashboard?tab=signed-contracts')
    await visitor.button('New contract').first().click()
    await visitor.presses('New folder')
    await visitor.fills('Folder name', 'Leases')
    await visitor.presses('Create folder')
    await expect(visitor.button('New folder')).toBeEnabled()
    await visitor.field('Contract PDF').setInputFiles(file)
    // The platform draws its pages, which takes long on a busy machine.
    await expect(visitor.button('Replace PDF')).toBeEnabled({ timeout: 120_000 })
  },

  /** Clicks a point of a page, given in fractions of it. */
  async clicksOnPage(number: number, x: number, y: number) {
    const sheet = visitor.field(`Contract document, page ${number}`)
    await sheet.scrollIntoViewIfNeeded()
    await expect(sheet.locator('..')).toHaveAttribute('data-painted')
    const { width = 0, height = 0 } = (await sheet.boundingBox()) ?? {}
    await sheet.click({ position: { x: x * width, y: y * height } })
  },

  async addsSigner(name: string, email: string) {
    await visitor.fills('Full name', name)
    await visitor.fills('Email address', email)
    await visitor.page.keyboard.press('Enter')
    await expect(visitor.field('Full name')).toHaveValue('')
  },
})
