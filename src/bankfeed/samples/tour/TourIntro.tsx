/*
 * Offers two ways on from the opening card: tour.start resets the sample and goes to the first
 * step, while tour.lookAround only sets isIntro to false.
 */
import { Button } from '@/app/ui/Button';
import { t } from '@/i18n/messages';
import { SampleCard } from '../ui/SampleCard';
import type { Tour } from './useTour';

export const TourIntro = ({ tour }: { tour: Tour }) => (
  <SampleCard title={t('bankFeed.introTitle')} body={t('bankFeed.introBody')}>
    <Button label={t('bankFeed.startWalkthrough')} onPress={tour.start} />
    <Button variant="quiet" label={t('bankFeed.lookAround')} onPress={tour.lookAround} />
  </SampleCard>
);
