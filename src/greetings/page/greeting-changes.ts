// What the team does with a greeting on the server: it adds photos and videos, chooses the main one, and deletes files or the whole greeting.
import { refusal } from '../../consoles/page/team-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Greeting } from '../operations.ts'
import { greetingName } from '../rules/frame.ts'
import { longDate } from '../rules/season.ts'
import { MOST, mediaType, toUpload } from '../rules/uploads.ts'

interface After {
  /** Shows the changed greeting as the server has returned it. `place`: which of its files to show; without it the same as before. */
  showChanged: (event: Greeting | undefined, place?: number) => unknown
  /** Reads the calendar again. */
  reload: () => Promise<unknown>
}

/** Reads a greeting after an upload, and counts the files that are new there: when only the answer got lost, nothing is sent again. */
async function arrivedOf({ id, event_date: day = '', media = [] }: Greeting) {
  const event = (await ask('eventList', { from: day, to: day })).data?.find(one => one.id === id)
  return { event, count: (event?.media ?? []).filter(item => !media.some(known => known.id === item.id)).length }
}

/**
 * Returns functions that change a greeting on the server. `upload` adds files, and `makeMain` chooses the main file. `removeFile` deletes a file, and `remove`
 * the whole greeting; both ask the user first. When a change fails, the user is told why.
 */
export function greetingChanges({ showChanged, reload }: After) {
  /** Shows why a change failed, and reads the calendar anew: the change may have been made all the same, or by somebody else. */
  function refused(why: string) {
    ui.toast(why, 'error')
    return reload()
  }
  return {
    /** Adds photos and videos of this PC to a greeting. Other files are left out. */
    async upload(paths: readonly string[], event: Greeting | undefined) {
      if (!event) return ui.toast('Create or select an event first', 'error')
      const fit = toUpload(paths)
      if (fit.length === 0) return ui.toast('Only photos (JPG, PNG, WebP, GIF) and videos (MP4, WebM, MOV)', 'error')
      if (paths.filter(mediaType).length > MOST) ui.toast(`Uploading the first ${MOST} files`, 'info')
      const reply = await ui.busy(`Uploading ${fit.length} file(s)…`, () => ask('eventsUpload', { event_id: event.id!, paths: fit }))
      const arrived = await arrivedOf(event)
      showChanged(arrived.event ?? reply.data)
      const why = arrived.count === fit.length ? '' : refusal(reply, 'Upload failed')
      if (why) return ui.toast(why, 'error')
      ui.toast(`${fit.length} file(s) uploaded`)
    },
    /** Deletes a greeting with its files, if the user agrees. */
    async remove(event: Greeting) {
      const { length } = event.media ?? []
      const text = `“${greetingName(event)}” on ${longDate(event.event_date ?? '')} and its ${length} photo / video file(s) will be removed for every client.`
      if (!(await ui.ask({ title: 'Delete event?', text, yes: 'Delete event', no: 'Cancel', loses: true }))) return
      const why = refusal(await ask('eventDelete', event.id!), 'Could not delete')
      if (why) return refused(why)
      ui.toast('Event deleted')
      await reload()
    },
    /** Deletes the photo or video with this id, if the user agrees. */
    async removeFile(id: number) {
      const text = 'The photo / video is removed from the event for every client.'
      if (!(await ui.ask({ title: 'Delete this file?', text, yes: 'Delete file', no: 'Cancel', loses: true }))) return
      const reply = await ask('eventMediaDelete', id)
      const why = refusal(reply, 'Could not delete')
      if (why) return refused(why)
      showChanged(reply.data, 0)
      ui.toast('File deleted')
    },
    /** Puts the photo or video with this id first. */
    async makeMain(id: number) {
      const reply = await ask('eventMediaCover', id)
      const why = refusal(reply, 'Could not update')
      if (why) return refused(why)
      showChanged(reply.data, 0)
    },
  }
}
