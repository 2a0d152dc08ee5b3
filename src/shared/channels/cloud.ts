import type {
  CloudNotThere,
  CloudSecrets,
  CloudStatus,
  KeyMode,
  OpenElsewhereInfo,
  SyncConflictDetails,
} from '../cloud/types.ts';
import { request } from './define.ts';

export const cloudRequests = {
  'cloud:status': request<() => CloudStatus | CloudNotThere>(),
  'cloud:signIn': request<() => { email: string; existing: boolean }>({ needs: 'cloud' }),
  'cloud:cancelSignIn': request<() => boolean>(),
  'cloud:create': request<(secrets?: CloudSecrets) => { recoveryKey: string }>({ needs: 'cloud' }),
  'cloud:begin': request<() => CloudStatus>({ needs: 'cloud' }),
  'cloud:join': request<(secrets?: CloudSecrets) => CloudStatus>({ needs: 'cloud' }),
  'cloud:unlock': request<(secrets?: CloudSecrets) => CloudStatus>({ needs: 'cloud' }),
  'cloud:syncNow': request<() => CloudStatus>({ needs: 'cloud' }),
  'cloud:conflicts': request<() => SyncConflictDetails[]>({ needs: 'cloudReady' }),
  'cloud:resolve': request<(id: string, choice: 'local' | 'remote' | 'both') => CloudStatus>({ needs: 'cloud' }),
  'cloud:changePassword': request<(secrets?: CloudSecrets & { next?: string }) => CloudStatus & { isCertain: boolean }>(
    { needs: 'cloud' },
  ),
  'cloud:newRecoveryKey': request<(secrets?: CloudSecrets) => { recoveryKey: string; isCertain: boolean }>({
    needs: 'cloud',
  }),
  'cloud:setKeyMode': request<(mode: KeyMode) => CloudStatus>({ needs: 'cloudReady' }),
  'cloud:setDeviceName': request<(name: string) => CloudStatus>({ needs: 'cloudReady' }),
  'cloud:turnOff': request<() => CloudStatus>({ needs: 'cloudReady' }),
  'cloud:deleteCloudCopy': request<() => CloudStatus>({ needs: 'cloud' }),
  'cloud:beforeOpen': request<(bookId: string, title?: string) => { elsewhere: OpenElsewhereInfo | null }>(),
  'cloud:bookClosed': request<(bookId: string) => CloudStatus | null>(),
};
