import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const LENGTH = 32;
/** 32 MB and some 80 ms for each try. */
const COST = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 };

const derive = promisify<string, Buffer, number, typeof COST, Buffer>(scrypt);

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password.normalize(), salt, LENGTH, COST);
  return `${salt.toString('base64')} ${key.toString('base64')}`;
}

export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt = '', key = ''] = stored.split(' ');
  const tried = await derive(password.normalize(), Buffer.from(salt, 'base64'), LENGTH, COST);
  return timingSafeEqual(tried, Buffer.from(key, 'base64'));
}
