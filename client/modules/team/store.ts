import type { MemberAppointment, MemberAvailability } from '@server/modules/team/appointments'
import type { MemberComment } from '@server/modules/team/comments'
import type { Member, PermissionSet } from '@server/modules/team/members'
import type { TeamNote } from '@server/modules/team/notes'
import type { Team } from '@server/modules/team/teams'
import type { MemberWhatsappChannel } from '@server/modules/team/whatsapp'
import { changesOf } from '@/core/changes'
import { emptyList, payloadOf, type AnyRecord, type Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'
import { useStaffStore } from '@/core/stores/staff'

export type {
  Member,
  MemberAppointment,
  MemberAvailability,
  MemberComment,
  MemberWhatsappChannel,
  PermissionSet,
  Team,
  TeamNote,
}

export const useTeamStore = appStore(
  'team',
  'modules/team',
  {
    members: collection<Member>({ softDelete: true }),
    teams: collection<Team>({ listUpdate: false }),
    permission_sets: collection<PermissionSet>(),
    team_notes: collection<TeamNote>({ path: '/notes' }),
    member_appointments: collection<MemberAppointment>({ path: '/members/appointments' }),
    member_appointment_availabilities: collection<MemberAvailability>({
      path: '/members/settings/appointment-availabilities',
      listUpdate: false,
    }),
    member_comments: collection<MemberComment>({ path: '/comments/{commentable_signature}', formData: true }),
    member_whatsapp_channel: collection<AnyRecord, MemberWhatsappChannel | []>({ path: '/members/whatsapp-channel' }),
  },
  ({ members, teams, member_appointments: appointments, member_comments: comments, ...lists }) => {
    const channel = lists.member_whatsapp_channel
    const availabilities = lists.member_appointment_availabilities

    return {
      importMembers: (file: File, fields?: AnyRecord) => members.importFile(file, fields),

      /** The teams of the one who is logged in, as a tree; the first argument only reads well. */
      getMemberTeams: (_member?: Id | null, view?: string) => useStaffStore().ownTeams(view),
      // These are edited as a whole, so an opening page needs an answer also while that of an earlier one is on its way.
      fetchTeams: (params?: AnyRecord) => teams.refetch(params),
      fetchMemberAppointmentAvailabilities: (params?: AnyRecord) => availabilities.refetch(params),
      rebuildTeamTree: (tree: object[]) => teams.update(changesOf({ id: 'rebuild', tree }, {}), { crudUpdate: false }),

      /** Resolves the appointment that is in the way; an empty answer means that the time is free. */
      checkMemberAppointmentsDate: (payload: { member_id: Id; starts_at: string }) =>
        appointments.send('/check-date', payload),

      updateMemberComment: async (comment: AnyRecord) =>
        comments.under(comment).update(comment, { forcePost: true, useFormData: true }),

      getMemberWhatsappChannel: (storedFirst = true) => channel.fetch({}, false, storedFirst),
      async initMemberWhatsappChannel() {
        const opened: MemberWhatsappChannel = payloadOf(await channel.send('/init', {}))
        Object.assign(channel.list, emptyList(), opened)
        return opened
      },
      /** Resolves the text that the phone reads as a QR code. */
      connectMemberWhatsappChannel: async () => payloadOf(await channel.send('/connect', {})) as string,
      async resetMemberWhatsappChannel() {
        const answer = payloadOf(await channel.send('/reset', {}))
        Object.assign(channel.list, emptyList())
        return answer
      },
      mwacGetChats: () => channel.read<{ id: Id; name: string }[]>('/chats'),
      mwacSendMessage: async (message: { phone_number: string; content: string }) =>
        payloadOf(await channel.send('/message', message)),
    }
  },
)
