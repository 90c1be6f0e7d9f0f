// Parts of the settings. The crew's settings import single sections from their own files.

export { AccountantSection } from '@/tax/AccountantSection';
export { FinancialsSection } from '../payments/FinancialsSection';
export { PaymentsSection } from '../payments/PaymentsSection';
export { ServicesSection } from '../services/ServicesSection';
export { AutoTimerSection } from '../timer/AutoTimerSection';
export { Accordion } from '../ui/Accordion';
export { UpNextSection } from '../UpNextSection';
export { MessageTemplatesSection } from '@/messaging/settings/templates/MessageTemplatesSection';
export { DataSection } from './DataSection';
export { NotificationsSection } from './NotificationsSection';
export { ProfileSection } from './ProfileSection';
export { ScheduleSection } from './ScheduleSection';
export { SupportSection } from './SupportSection';
