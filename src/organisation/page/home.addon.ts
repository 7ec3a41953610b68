// A company whose setup was never finished goes back to it. Home doesn't wait for the answer.
import { askLater } from '../../frame/page/title-bar.ts'

void askLater('getSelfRegOnboardingStatus').then(({ needed }) => needed && location.replace('/onboarding'))
