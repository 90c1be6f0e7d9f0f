import { uuid } from 'expo';

export const randomUuid = (): string => uuid.v4();
