import type { Service } from '../service'
export function seedDemo(_service: Service): void {}
