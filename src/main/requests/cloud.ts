import type { cloudRequests } from '../../shared/channels/cloud.ts';
import type { Program } from '../app/program.ts';
import { cloudReady, type Handlers } from '../app/requests.ts';
import { cloudSetup } from '../cloud/setup.ts';

/** Where cloud sync is not there, what opens and closes books goes on without it. */
export function cloudHandlers(program: Program): Handlers<keyof typeof cloudRequests> {
  const cloud = () => cloudReady(program);
  const { clientId } = cloudSetup();
  return {
    'cloud:status': () => program.cloud?.status() ?? { configured: clientId !== '', enabled: false, state: 'off' },
    'cloud:signIn': () => cloud().signIn(),
    async 'cloud:cancelSignIn'() {
      await program.cloud?.cancelSignIn();
      return true;
    },
    'cloud:create': (secrets = {}) => cloud().create(secrets),
    'cloud:begin': () => cloud().begin(),
    'cloud:join': (secrets = {}) => cloud().join(secrets),
    'cloud:unlock': (secrets = {}) => cloud().unlock(secrets),
    'cloud:syncNow': () => cloud().syncNow(),
    'cloud:conflicts': () => cloud().conflicts(),
    'cloud:resolve': (id, choice) => cloud().resolve(id, choice),
    'cloud:changePassword': (secrets = {}) => cloud().changePassword(secrets),
    'cloud:newRecoveryKey': (secrets = {}) => cloud().newRecoveryKey(secrets),
    'cloud:setKeyMode': (mode) => cloud().setKeyMode(mode),
    'cloud:setDeviceName': (name) => cloud().setDeviceName(name),
    'cloud:turnOff': () => cloud().turnOff(),
    'cloud:deleteCloudCopy': () => cloud().deleteCloudCopy(),
    'cloud:beforeOpen': (bookId, title) => program.cloud?.beforeOpen(bookId, title) ?? { elsewhere: null },
    'cloud:bookClosed': (bookId) => program.cloud?.bookClosed(bookId) ?? null,
  };
}
