import type {
  AgentTrigger,
  CompanyAutonomy,
  StaffAgent,
  StandingDuty,
} from '@brenvik/shared-types';

type Rule = Exclude<keyof CompanyAutonomy, 'rules'>;

/** What happens when the user agrees. It is stored beside the inbox item. */
export type Offer = (
  | { readonly kind: 'hire'; readonly agent: StaffAgent }
  | { readonly kind: 'let-go'; readonly agentId: string }
  | { readonly kind: 'staff'; readonly projectId: string }
  | {
      readonly kind: 'duties';
      readonly projectId: string;
      readonly duties: readonly StandingDuty[];
    }
  | { readonly kind: 'trigger'; readonly agentId: string; readonly trigger: AgentTrigger }
  /** The company may do something without asking from now on. */
  | { readonly kind: 'allow'; readonly rule: Rule }
) & {
  /** The same is not offered again for some time. */
  readonly declinedAt?: number;
};
