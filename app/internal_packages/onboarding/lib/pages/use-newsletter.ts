import { useEffect, useRef, useState } from 'react';
import { IdentityStore, QuenbyAPIRequest, type Account } from 'quenby-exports';

/** What the service says of the address, or how far the question has come. */
type NewsletterStatus = 'Pending' | 'Error' | 'Subscribed' | 'Never Subscribed' | (string & {});

export interface Newsletter {
  readonly status: NewsletterStatus;
  readonly isWanted: boolean;
  want(isWanted: boolean): void;
  ask(): void;
  /** False when the service could not be told. */
  save(): Promise<boolean>;
}

/** Whether the address gets the service's newsletter, as the person leaves it. */
export function useNewsletter({ emailAddress, name }: Pick<Account, 'emailAddress' | 'name'>) {
  const [status, setStatus] = useState<NewsletterStatus>('Pending');
  const [isWanted, want] = useState(false);
  const lastRequest = useRef(0);
  const address = encodeURIComponent(emailAddress);
  const path = `/api/newsletter/first-account/${address}?name=${encodeURIComponent(name)}`;

  const request = async (method: 'GET' | 'POST' | 'DELETE') => {
    const number = ++lastRequest.current;
    setStatus('Pending');
    const answer = await QuenbyAPIRequest.makeRequest({ server: 'identity', method, path }).then(
      (given): NewsletterStatus => given.status,
      (): NewsletterStatus => 'Error',
    );
    if (number !== lastRequest.current) return answer;
    setStatus(answer);
    // Those who were never asked can say no before anything happens.
    want(answer === 'Subscribed' || answer === 'Never Subscribed');
    return answer;
  };
  const ask = () => void request('GET');
  useEffect(() => {
    if (IdentityStore.identity()) ask();
    return () => {
      lastRequest.current += 1;
    };
  }, [path]);

  const save = async () => {
    const isSubscribed = status === 'Subscribed';
    if (status === 'Pending' || status === 'Error' || isWanted === isSubscribed) return true;
    return (await request(isWanted ? 'POST' : 'DELETE')) !== 'Error';
  };
  return { status, isWanted, want, ask, save } satisfies Newsletter;
}
