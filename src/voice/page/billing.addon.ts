import { offerVoice } from './offer.ts'

offerVoice(async () => (await import('./hearing.ts')).ear)
