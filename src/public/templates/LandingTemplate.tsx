/*
 * Renders an event's landing page by looking up the component for the template's id and handing it
 * the page's props. It also holds one piece of state, whether the visitor is listed, which goes
 * down as `isListed` and is changed through `onListed`.
 */
import { type ComponentType, useState } from 'react'
import type { LandingTemplateId } from '../model/page/landingTemplate'
import type { LandingProps } from '../registration-form/registrationTypes'
import { AgendaFirstLandingTemplate } from './AgendaFirstLandingTemplate'
import { BackgroundCardLandingTemplate } from './BackgroundCardLandingTemplate'
import { CenteredBigPromiseLandingTemplate } from './CenteredBigPromiseLandingTemplate'
import { ClassicSaasLandingTemplate } from './ClassicSaasLandingTemplate'
import { EditorialEventLandingTemplate } from './editorial/EditorialEventLandingTemplate'
import { EvergreenOnDemandLandingTemplate } from './EvergreenOnDemandLandingTemplate'
import { StandardLandingTemplate } from './StandardLandingTemplate'

/** They load together: all seven weigh less than the wait for one more request. */
const TEMPLATES: Record<LandingTemplateId, ComponentType<LandingProps>> = {
  standard: StandardLandingTemplate,
  classic_saas: ClassicSaasLandingTemplate,
  centered_big_promise: CenteredBigPromiseLandingTemplate,
  background_card: BackgroundCardLandingTemplate,
  agenda_first: AgendaFirstLandingTemplate,
  evergreen_on_demand: EvergreenOnDemandLandingTemplate,
  editorial_event: EditorialEventLandingTemplate,
}

/** An event's page in one of the templates. */
export function LandingTemplate({ id, ...page }: LandingProps & { id: LandingTemplateId }) {
  const Template = TEMPLATES[id]
  // Kept above the template, so that what surrounds the form can follow a change the form reports.
  // It starts as false on every mount, and because both props come after the spread, they win over
  // values of the same name in `page`.
  const [isListed, setListed] = useState(false)
  return <Template {...page} isListed={isListed} onListed={setListed} />
}
