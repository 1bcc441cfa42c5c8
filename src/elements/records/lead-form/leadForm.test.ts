/*
 * Exercises lead forms from template or stored record through editing to validation. The editing
 * cases switch templates, open records and rename fields; the two tables read a small form with
 * `readLeadCapture` and compare the faults that `validateLeadForm` reports for its fields and its
 * booking.
 */
import { describe, expect, it } from 'vitest'
import { loadLeadCaptureRecord, readLeadCapture, updateLeadCaptureField } from './leadCapture'
import {
  applyLeadCaptureTemplate,
  createLeadCaptureField,
  LEAD_CAPTURE_FORM_TEMPLATES as TEMPLATES,
} from './leadCaptureTemplates'
import { validateLeadForm } from './validateLeadForm'

describe('editing a form', () => {
  it('switches what the host left alone, and keeps the rest', () => {
    expect(applyLeadCaptureTemplate(TEMPLATES.email_capture, 'email_capture', 'sms_optin')).toEqual(
      TEMPLATES.sms_optin,
    )
    // The added field makes the list differ from the template, so fields are matched one by one:
    // `name` and `email` are untouched and take the new template's version, while `company` stays
    // and is renumbered to 2.
    const fields = [...TEMPLATES.custom_form.fields, createLeadCaptureField({ name: 'company' })]
    const own = { ...TEMPLATES.custom_form, headline: 'Mine', fields }
    expect(applyLeadCaptureTemplate(own, 'custom_form', 'lead_magnet')).toMatchObject({
      headline: 'Mine',
      buttonText: 'Send Me the Guide',
      downloadUrl: '',
      fields: [{ name: 'name', required: true }, { name: 'email' }, { name: 'company', displayOrder: 2 }],
    })
    // The untouched `name` and `email` have no namesake in the new template and vanish; `phone` is
    // appended after the kept field.
    const names = applyLeadCaptureTemplate(own, 'custom_form', 'sms_optin').fields.map(({ name }) => name)
    expect(names).toEqual(['company', 'phone'])
  })

  it("starts and switches in the host's language, also a form that was created in English", () => {
    // Removing the mark first makes a second translation harmless. The switch translates the
    // form's own texts before comparing, so English and translated forms both match.
    const translated = (sentence: string) => `¡${sentence.replace('¡', '')}`
    const own = loadLeadCaptureRecord(undefined, translated).formConfig
    expect([own.headline, own.fields[0]?.label]).toEqual(['¡Get Instant Access', '¡Email Address'])
    for (const form of [own, TEMPLATES.email_capture]) {
      const { headline, fields } = applyLeadCaptureTemplate(form, 'email_capture', 'sms_optin', translated)
      expect([headline, ...fields.map(({ label }) => label)]).toEqual(['¡Get Text Updates', '¡Phone Number'])
    }
  })

  it('opens an older record in the present form', () => {
    const older = { title: '', description: 'Why', button_text: 'Go', fields: [{ name: 'city' }] }
    // The empty title must win over the template's headline: only null and undefined fall through
    // to the next source.
    const record = loadLeadCaptureRecord({ ...older, config: { type: 'lead_magnet' } })
    expect(record).toMatchObject({
      type: 'lead_magnet',
      formConfig: { headline: '', subheadline: 'Why', buttonText: 'Go', fields: [{ name: 'city' }] },
    })
    expect(Object.keys(record)).not.toContain('title')
  })

  it('never gives two fields one answer key', () => {
    const nameAfter = (label: string) =>
      updateLeadCaptureField(TEMPLATES.lead_magnet.fields, 0, 'label', label)[0]?.name
    // Field 0 is edited while field 1 holds `email`, so that label gets the suffix 1 from its
    // position; an empty label falls back to `field`.
    expect(['Full name!', 'Email', ''].map(nameAfter)).toEqual(['full_name', 'email_1', 'field_1'])
  })
})

it.each([
  [{ type: 'email' }, 'a@b.c', undefined],
  [{ type: 'email' }, '', undefined],
  [{ type: 'email' }, 'a@b', 'Please enter a valid email'],
  [{ type: 'email' }, 'a b@c.d', 'Please enter a valid email'],
  [{ type: 'phone' }, '(555) 123-4567', undefined],
  [{ type: 'phone' }, '555.123.4567', 'Please enter a valid phone number'],
  [{ required: true }, '  ', 'This field is required'],
  [{ type: 'checkbox', required: true }, false, 'This field is required'],
])('checks %o answered with %o', (field, answer, fault) => {
  // The second field is required but has no name, so it is not asked and must add no fault.
  const form = readLeadCapture({ formConfig: { fields: [{ name: 'one', ...field }, { required: true }] } })
  expect([...(validateLeadForm(form, { one: answer }, false)?.fields.values() ?? [])]).toEqual(
    fault ? [fault] : [],
  )
})

it.each([
  [{ calendarUrl: ' https://example.com/book ' }, undefined],
  [{ calendarUrl: 'javascript:alert(1)' }, 'This form has no valid booking address yet.'],
  [{ calendar_source: 'in_app' }, 'Booking is not available right now.'],
])('checks the booking of %o', (formConfig, fault) => {
  expect(validateLeadForm(readLeadCapture({ type: 'calendar_booking', formConfig }), {}, false)?.submit).toBe(
    fault,
  )
})
