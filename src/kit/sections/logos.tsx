/*
 * Shows the product mark at falling sizes, then the legal texts that go under a form and in a
 * footer, all without state or input.
 */
import { AppLogo } from '@/components/branding/AppLogo'
import { LegalLinks } from '@/components/branding/LegalLinks'
import { LegalNotice } from '@/components/branding/LegalNotice'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

function Logos() {
  // Each size doubles as the React key, so the list must not repeat one. The last step, 16 pixels,
  // is the favicon file itself rather than AppLogo, with an empty alt because it is decoration
  // here.
  return (
    <div className="flex flex-col gap-8">
      <Specimen name="AppLogo, from 96 down to 16 pixels" className="items-end gap-6">
        {[96, 64, 40, 24].map((size) => (
          <AppLogo key={size} size={size} ariaHidden />
        ))}
        <img src="/favicon.ico" alt="" width={16} height={16} />
      </Specimen>
      <SpecimenGrid>
        <Specimen name="LegalNotice, under a form">
          <LegalNotice />
        </Specimen>
        <Specimen name="LegalLinks, in a footer">
          <LegalLinks />
        </Specimen>
      </SpecimenGrid>
    </div>
  )
}

export const section: KitSection = {
  id: 'logos',
  title: 'Logo',
  about: 'The product’s own mark. Use BrandLogo where a white-label brand may stand instead.',
  order: 110,
  Content: Logos,
}
