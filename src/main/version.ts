import application from '../../package.json' with { type: 'json' };

export const { version } = application;
