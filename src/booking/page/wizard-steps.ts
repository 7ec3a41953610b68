// The open booking in the wizard, with its three steps: guest and stay, room service, review.
import { comeFrom } from '../../toolkit/page/come-from.ts'
import { the } from '../../toolkit/page/dom.ts'
import { stepPanels, steppedMarkup } from '../../toolkit/page/form-steps.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { BookingToSave, Room } from '../operations.ts'
import type { Draft } from '../rules/draft.ts'
import { BILLED } from '../rules/stay.ts'
import { roomText } from '../rules/words.ts'
import type { Desk } from './desk.ts'
import { guestMarkup, guestStep, type Stepped } from './guest-step.ts'
import type { PhotoViewer } from './photos.ts'
import { actsOf, reviewMarkup, reviewStep } from './review-step.ts'
import { serviceMarkup, serviceStep } from './service-step.ts'

export const [STAY, SERVICE, REVIEW] = [0, 1, 2]

export const wizardMarkup = html`<form id="bookingForm" class="wizard" autocomplete="off" novalidate><div class="wizard-head"><h2 id="wizardTitle"></h2><span class="muted" id="wizardAbout"></span></div>
  ${steppedMarkup([
    { title: 'Guest & Stay', body: guestMarkup },
    { title: 'Room Service', body: serviceMarkup },
    { title: 'Review', body: reviewMarkup },
  ])}<footer class="wizard-foot"></footer></form>`

type Named = Pick<Room, 'room_no' | 'room_type'>
function titleOf({ mode, checkout, step }: Draft, room: Named) {
  if (mode === 'items') return `Room Service — Room ${roomText(room)}`
  if (checkout && step === REVIEW) return `Check Out — Room ${room.room_no}`
  if (!room.room_no) return mode === 'edit' ? 'Edit Booking' : 'Book Room' // the room may have been deleted since it was booked
  return mode === 'edit' ? `Edit Booking — Room ${roomText(room)}` : `Book Room — ${roomText(room)}`
}
/** The text behind the title. */
function aboutOf({ mode, step, cus, bookNo }: Draft, { room_no }: Named) {
  return [mode !== 'items' && bookNo, step === SERVICE && cus && `Room: ${room_no} | Guest: ${cus.cus_name}`].filter(Boolean).join(' · ')
}

const button = (does: string, says: string, isMain = false, key = '') =>
  html`<button type="button" class="btn ${isMain ? 'btn-primary' : 'btn-quiet'}" data-does="${does}">${says}${key && html` <span class="key">${key}</span>`}</button>`

/** The buttons below the steps, and at the check-out the box for cleaning. */
function footOf(draft: Draft, needsCleaning: boolean) {
  const { mode, checkout, step, bookStat } = draft
  const isItems = mode === 'items'
  const acts = step === REVIEW ? actsOf(draft) : []
  return html`${button('back', isItems || step === STAY ? 'Cancel' : 'Back', false, 'ESC')}${
    step === REVIEW &&
    checkout &&
    bookStat !== BILLED &&
    html`<label class="clean-after"><input type="checkbox" id="cleanAfter"${needsCleaning && html` checked`}> Send the room for cleaning</label>`
  }<span class="spring"></span>${
    step === REVIEW
      ? acts.map(([act, says, key], at) => button(act, says, at === acts.length - 1, key))
      : button('next', isItems ? 'Save Items' : 'Next', true, 'ALT+S')
  }`
}

interface Does {
  /** Opens the tab of facilities. */
  openFacilities(): unknown
  /** Opens the page of advances for the guest. */
  openAdvances(): unknown
}

export type WizardSteps = ReturnType<typeof wizardSteps>

/** Shows the steps of the booking in the wizard. Call `start` with the booking first. */
export function wizardSteps(desk: Desk, view: PhotoViewer, { openFacilities, openAdvances }: Does) {
  const form = the('#bookingForm')
  const foot = the('.wizard-foot')
  let draft: Draft | undefined
  /** The new booking that was sent and got no answer. */
  let unanswered: BookingToSave | undefined
  /** Whether the room is sent for cleaning at the check-out. At first yes, unless the nights are still to come. */
  let needsCleaning = true

  const wizard: Stepped = {
    get now() {
      return draft!
    },
    get isOpen() {
      return draft !== undefined
    },
    change(next) {
      const moves = next.roomId !== draft!.roomId
      draft = next
      if (moves) showHead()
      if (next.step !== REVIEW) parts[next.step]!.draw()
    },
  }
  const stay = guestStep(wizard, { desk, view, openFacilities, openAdvances, unanswered: () => unanswered })
  const service = serviceStep(wizard, desk)
  const review = reviewStep(wizard, desk)
  const parts = [stay, service, review]
  const panels = stepPanels(form, async step => step !== STAY || draft!.mode === 'items' || (await stay.approved()))

  function showHead() {
    const room = desk.room(draft!.roomId) ?? { room_no: '', room_type: '' }
    the('#wizardTitle').textContent = titleOf(draft!, room)
    the('#wizardAbout').textContent = aboutOf(draft!, room)
    the('.q-stepper', form).hidden = draft!.mode === 'items' || draft!.bookStat === BILLED
    foot.innerHTML = footOf(draft!, needsCleaning).text
  }
  function opened(step: number) {
    const way = step - draft!.step
    if (way !== 0) comeFrom(panels.panels[step]!, { translate: way > 0 ? '16px' : '-16px', opacity: 0 })
    draft = { ...draft!, step }
    showHead()
    if (step === SERVICE) service.fill()
    parts[step]!.draw()
    scrollTo({ top: 0 })
    if (step === REVIEW) foot.querySelector<HTMLElement>('.btn-primary')?.focus()
    else (step === STAY ? stay : service).focus()
  }
  foot.addEventListener('change', ({ target }) => void (needsCleaning = (target as HTMLInputElement).checked))

  const steps = {
    /** The open booking. */
    get draft() {
      return draft
    },
    get needsCleaning() {
      return needsCleaning
    },
    /** The picked category of room service. */
    get category() {
      return service.category
    },
    /** Opens a booking at its step. */
    start(next: Draft) {
      stay.stop()
      draft = next
      unanswered = undefined
      needsCleaning = next.came !== undefined || next.inDate <= today(new Date())
      stay.fill()
      service.pickCategory(next.cat)
      panels.show(next.step)
      opened(next.step)
    },
    /** Forgets the booking. */
    close() {
      stay.stop()
      draft = undefined
    },
    /** Notes what a save has changed in the booking. Call `fill` and `redraw` to show that. */
    note: (changes: Partial<Draft>) => void (draft = { ...draft!, ...changes }),
    /** Notes the new booking that was sent and got no answer. */
    noteUnanswered: (asked: BookingToSave) => void (unanswered = asked),
    /** Shows the booking in the boxes of the first step. */
    fill: stay.fill,
    /** Draws the open step. */
    redraw: () => opened(draft!.step),
    /** Opens a step, unless one before it isn't complete. */
    async go(step: number) {
      await panels.go(step)
      if (draft && draft.step !== panels.now) opened(panels.now)
    },
    /** True when guest and stay are complete, else the user has read what is missing, and their step is open. */
    async approved() {
      if (await stay.approved()) return true
      panels.show(STAY)
      opened(STAY)
      return false
    },
  }
  for (const [step, head] of panels.heads.entries()) head.addEventListener('click', () => void steps.go(step))
  return steps
}
