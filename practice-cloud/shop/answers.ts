// Answers PCs that ask the cloud about their company's Shop Server.
import type { CloudSubsystem } from '../shared.ts'

export const shopServers: CloudSubsystem = {
  tables: {},
  open: {
    shopCloudSettings: ({ secure_code, token }, { shops }) => shops!.settings(String(secure_code), token),
  },
  answers: {
    shopRegister_desk: (request, { code, shops }) => shops!.register(code, request),
    shopTakeover_desk: (_request, { code, shops, user }) => shops!.takeOver(code, `User ${user.id}`),
  },
}
