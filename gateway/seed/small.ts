import type { Service } from '../service'
export function seedSmall(_service: Service): void {}
