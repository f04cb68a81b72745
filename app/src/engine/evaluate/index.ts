// Evaluation of formulas: the evaluator, the operators, the registry of worksheet functions and
// the services they are written with.
export * from './context.ts'
export * from './evaluate.ts'
export * from './finalize.ts'
export * from './operators.ts'
export * from './services.ts'
